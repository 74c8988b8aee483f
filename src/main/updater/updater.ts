import type { Host } from '../host.ts'

export function registerUpdateHandlers({ channel }: Host): void {
  channel.serve('Updater', {})
}
