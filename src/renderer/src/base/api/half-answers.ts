/**
 * Why an answer has broken off stands in a block that no model reads. Without a word on it a model would take the half
 * text for all that it had to say, so whatever was said next begins with one.
 */
import { blocksOf, type UnifiedMessage } from './messages.ts'

const BROKE_OFF = `<system-reminder>
Your answer before this message broke off: its text is not whole.
</system-reminder>`

export function tellHalfAnswers(messages: UnifiedMessage[]): UnifiedMessage[] {
  let isHalf = false
  return messages.map((message) => {
    const { role } = message
    if (role === 'assistant') isHalf = isHalfAnswer(message)
    const isTold = isHalf && role === 'user' && !blocksOf(message).some(({ type }) => type === 'tool_result')
    if (!isTold) return message
    isHalf = false
    return beginWith(BROKE_OFF, message)
  })
}

export function beginWith(reminder: string | undefined, message: UnifiedMessage): UnifiedMessage {
  const { content } = message
  if (!reminder) return message
  return typeof content === 'string'
    ? { ...message, content: `${reminder}\n\n${content}` }
    : { ...message, content: [{ type: 'text', text: reminder }, ...content] }
}

/** A call says by itself what has become of it. In the chat of a bot a failure may also be that of the delivery. */
function isHalfAnswer(answer: UnifiedMessage): boolean {
  const blocks = blocksOf(answer)
  const end = blocks.findLastIndex(({ type }) => type !== 'failure' && type !== 'cut_off')
  const said = blocks[end]
  const hasBrokenOff = blocks
    .slice(end + 1)
    .some((remark) => (remark.type === 'cut_off' ? remark.reason === 'interrupted' : answer.source !== 'bot'))
  return hasBrokenOff && said?.type === 'text' && said.text.trim() !== ''
}
