import type { Served } from '#shared/channel/names.ts'
import type { Host } from '../host.ts'

/** Its operations come one after the other; whoever asks for one that is missing is told so. */
export function registerBotHandlers({ channel }: Host): void {
  channel.serve('PluginHost', {} as Served<'PluginHost'>)
}
