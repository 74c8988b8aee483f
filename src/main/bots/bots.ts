import type { Host } from '../host.ts'

export function registerBotHandlers({ channel }: Host): void {
  channel.serve('PluginHost', {})
}
