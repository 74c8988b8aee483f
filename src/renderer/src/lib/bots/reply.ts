/** What a chat gets for its messages: one text, however many runs have written it, shown as it grows where the platform can. */
import type { PluginChat } from '#shared/services/bots.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'

export interface Reply extends PluginChat {
  /** Of the conversation when it began: what stands there by then is no part of it. */
  known: ReadonlySet<string>
  /** Nobody waits for it any more, such as when the bot was stopped. */
  over: AbortController
  /** With all that there is by now. */
  show(text: string): void
  /** Settles once all of it is there, however long the network is away. Fails with the reason why it never will be. */
  finish(text: string): Promise<void>
}

interface Options extends PluginChat {
  known: ReadonlySet<string>
  /** To which message; undefined where it is not to be seen as it grows. */
  growsBelow?: string | undefined
}

export function openReply({ known, growsBelow, ...chat }: Options): Reply {
  const over = new AbortController()
  let shown = ''
  let isGrowing = false
  const opened = growsBelow === undefined ? Promise.resolve() : open(growsBelow)

  async function open(messageId: string): Promise<void> {
    try {
      isGrowing = (await ipcClient.invoke('PluginHost.startStream', { ...chat, messageId })).ok
    } catch (error) {
      console.error('[PluginAutoReply] Failed to start streaming card:', error)
    }
  }

  return {
    ...chat,
    known,
    over,
    show(text) {
      if (!isGrowing || !text || text === shown) return
      shown = text
      ipcClient.send('PluginHost.updateStream', { ...chat, content: text })
    },
    async finish(content) {
      await opened
      if (over.signal.aborted) return
      if (isGrowing) {
        const { ok, error } = await ipcClient.invoke('PluginHost.finishStream', { ...chat, content })
        if (error !== undefined) throw new Error(error)
        if (ok) return
      }
      await ipcClient.invoke('PluginHost.execPlugin', {
        pluginId: chat.pluginId,
        action: 'sendMessage',
        params: { chatId: chat.chatId, content },
      })
    },
  }
}
