import type { Host } from '../host.ts'

export function registerSshHandlers({ channel }: Host): void {
  channel.serve('SshService', {})
}
