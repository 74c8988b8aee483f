/** What a chat gets for its messages: one text, however many runs have written it, shown as it grows where the platform can. */
import type { PluginChat, PluginSent } from '#shared/services/bots.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'

export interface Reply extends PluginChat {
  /**
   * The messages of the conversation that make up this reply. Whatever else the bot says meanwhile has been sent already.
   */
  answerIds: Set<string>
  isGroup: boolean
  /** The tasks that it answers so far. */
  taskIds: string[]
  /** The run that wrote it was ended for something else: the next one goes on with it. */
  isUnfinished: boolean
  /** The run writes the bot's `AGENTS.md`: nobody's words get into that, or end it. */
  isInit: boolean
  /** Aborted when nobody waits for the reply any more, such as when the bot was stopped. */
  over: AbortController
  /** Shows in the chat how the answer grows. `text` is all that there is by now. */
  show(text: string): void
  /**
   * Delivers the whole answer. Settles once all of it is there, however long the network is away, and fails with the reason
   * why it never will be. Without a text, nothing is sent, unless a growing message waits for its end. `messageId` is the
   * message of the conversation that says the same. Answers what was sent, where that is a message of its own.
   */
  finish(text: string, messageId?: string): Promise<PluginSent | undefined>
}

interface Options extends PluginChat {
  sessionId: string
  answerIds: Set<string>
  isGroup: boolean
  /** The message below which the answer grows; undefined where it shows only as a whole. */
  growsBelow?: string | undefined
}

export function openReply({ answerIds, isGroup, growsBelow, sessionId, ...chat }: Options): Reply {
  const taskIds: string[] = []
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
    answerIds,
    isGroup,
    taskIds,
    isUnfinished: false,
    isInit: false,
    over,
    show(text) {
      if (!isGrowing || !text || text === shown) return
      shown = text
      ipcClient.send('PluginHost.updateStream', { ...chat, content: text })
    },
    async finish(content, messageId) {
      await opened
      if (over.signal.aborted) return undefined
      const kept = { taskIds, sessionId, ...(messageId && { messageId }) }
      // In a group, not everything is meant for the bot.
      if (!content && !isGrowing) {
        ipcClient.send('PluginHost.tasksDone', { taskIds })
        return undefined
      }
      if (isGrowing) {
        const { ok, error } = await ipcClient.invoke('PluginHost.finishStream', {
          ...chat,
          content: content || '✅',
          kept,
        })
        if (error !== undefined) throw new Error(error)
        if (ok) return undefined
      }
      return (await ipcClient.invoke('PluginHost.execPlugin', {
        pluginId: chat.pluginId,
        kept,
        action: 'sendMessage',
        params: { chatId: chat.chatId, content },
      })) as PluginSent
    },
  }
}
