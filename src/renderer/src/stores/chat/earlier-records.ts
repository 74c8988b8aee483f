/** What earlier versions have stored in another form. It is read here, where it comes from the database, and nowhere else. */
import type { ContentBlock, FailureBlock, UnifiedMessage } from '../../base/api/messages.ts'

/** Failures once stood in the answer, as a quotation. */
const FAILURE_IN_TEXT = /^\n\n> \*\*Error:\*\* (.+)$/s

/**
 * Only of a text that holds nothing else: one that was said before it, and ends in such a quotation, may be the model's
 * own.
 */
export function readEarlierFailures(content: UnifiedMessage['content']): UnifiedMessage['content'] {
  const separate = (text: string): ContentBlock | undefined => {
    const failure = FAILURE_IN_TEXT.exec(text)?.[1]
    return failure ? { type: 'failure', text: failure } : undefined
  }
  if (typeof content !== 'string')
    return content.map((block) => {
      if (block.type === 'failure') return readUndelivered(block)
      return (block.type === 'text' && separate(block.text)) || block
    })
  const failure = separate(content)
  return failure ? [failure] : content
}

/** In the language of that time, with the reason in brackets. */
const UNDELIVERED =
  /^(?:This answer has not reached the chat\.|此回复尚未送达聊天。|此回复未能发送到聊天。)(?: ?[(（](.*)[)）])?$/s

function readUndelivered(block: FailureBlock): FailureBlock {
  const found = block.reason ? undefined : UNDELIVERED.exec(block.text)
  return found ? { type: 'failure', reason: 'undelivered', text: found[1] ?? '' } : block
}
