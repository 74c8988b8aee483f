/** Takes old results and thoughts out of a conversation, so that the models read less of it from now on. */
import { listMessages } from '../../db/messages.ts'
import { listChatMessages } from '../conversations.ts'
import { parseBlocks } from '../parse-blocks.ts'
import type { CommandContext } from './command.ts'

const KEPT_MESSAGES = 6
const LONGEST_RESULT = 200

export async function compress({ session, conversations }: CommandContext): Promise<string> {
  try {
    const messages = listMessages(session.id)
    if (messages.length < KEPT_MESSAGES) return '消息数量较少，无需压缩。\nToo few messages to compress.'
    // The people of the chat must not shorten what the bot's owner reads.
    const ofChat = new Set(listChatMessages(session.id).map(({ id }) => id))
    const changes = messages.slice(0, -KEPT_MESSAGES).flatMap(({ id, content }) => {
      if (!ofChat.has(id)) return []
      const shortened = shorten(content)
      return shortened === undefined ? [] : [{ id, patch: { content: shortened } }]
    })
    if (!changes.length) return '上下文已经很精简，无需压缩。\nContext is already compact.'
    await conversations.updateMessages({ sessionId: session.id, changes })
    return (
      `✅ 上下文已压缩，清理了 ${changes.length} 条消息中的旧工具结果和思考过程。\n` +
      `Compressed ${changes.length} messages (stale tool results and thinking blocks cleared).`
    )
  } catch (error) {
    console.error('[PluginCommand] A conversation could not be compressed:', error)
    return '❌ 压缩失败，请稍后重试。\nCompression failed. Please try again.'
  }
}

/** Undefined when there is nothing to take out. */
function shorten(content: string): string | undefined {
  const blocks = parseBlocks(content)
  const shortened = blocks.map((block) => {
    if (block.type === 'tool_result' && lengthOf(block.content) > LONGEST_RESULT)
      return { ...block, content: '[Context compressed — stale tool result cleared]' }
    if (block.type !== 'thinking') return block
    // A provider refuses an encrypted thought whose open text was changed.
    const { encryptedContent, encryptedContentProvider, isHidden, ...open } = block
    return { ...open, thinking: '[Thinking cleared during compression]' }
  })
  return shortened.some((block, index) => block !== blocks[index]) ? JSON.stringify(shortened) : undefined
}

const lengthOf = (content: unknown) =>
  (typeof content === 'string' ? content : (JSON.stringify(content) ?? '')).length
