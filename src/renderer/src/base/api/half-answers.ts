/**
 * Why an answer has not come to its end stands in a block that no model reads. But a model would take the half text, or half
 * the work, for all that it had to say and do. So the user's next message begins with a reminder of it.
 */
import { blocksOf, type CutOffBlock, textsOf, type UnifiedMessage } from './messages.ts'

const BROKE_OFF = 'Your answer before this message broke off: its text is not whole.'
const STOPPED = 'The user stopped your answer before this message: its text is not whole.'
const STOPPED_WORK = 'The user stopped your work before this message; it was not finished.'
/** The text says "perhaps", since the connection may have broken off when the chat already had the answer. */
const UNDELIVERED =
  'What you said before this message could not be delivered: perhaps nobody in the chat has read it.'
/** The text says "if anything", since nobody knows whether there was more to do. */
const MADE_WAY =
  'Your work was interrupted for this message. First finish what is left of it, if anything, then do what the message asks, unless it says otherwise.'

export function tellHalfAnswers(messages: UnifiedMessage[]): UnifiedMessage[] {
  let ending: string | undefined
  let isAnswered = false
  return messages.map((message) => {
    const { role } = message
    if (role === 'assistant') {
      // When another attempt failed before its first word, the ending of the attempt before it still counts.
      if (!isAnswered || hasBegun(message)) ending = describeEnding(message)
      isAnswered = true
    }
    if (role !== 'user' || blocksOf(message).some(({ type }) => type === 'tool_result')) return message
    isAnswered = false
    if (!ending) return message
    const reminder = `<system-reminder>\n${ending}\n</system-reminder>`
    ending = undefined
    return beginWith(reminder, message)
  })
}

export function beginWith(reminder: string | undefined, message: UnifiedMessage): UnifiedMessage {
  const { content } = message
  if (!reminder) return message
  return typeof content === 'string'
    ? { ...message, content: `${reminder}\n\n${content}` }
    : { ...message, content: [{ type: 'text', text: reminder }, ...content] }
}

export const hasBegun = (answer: UnifiedMessage): boolean =>
  textsOf(answer.content).some((text) => text.trim()) ||
  blocksOf(answer).some(({ type }) => type === 'thinking' || type === 'tool_use')

/** Undefined when the answer was whole. What became of a tool call is told by its result. */
function describeEnding(answer: UnifiedMessage): string | undefined {
  const blocks = blocksOf(answer)
  const end = blocks.findLastIndex(({ type }) => type !== 'failure' && type !== 'cut_off')
  const said = blocks[end]
  const isText = said?.type === 'text' && said.text.trim() !== ''
  const remarks = blocks.slice(end + 1)
  const isCutOffBy = (reason: CutOffBlock['reason']) =>
    remarks.some((remark) => remark.type === 'cut_off' && remark.reason === reason)
  // An "undelivered" failure without a text means that the answer is still on its way to the chat.
  if (remarks.some((remark) => remark.type === 'failure' && remark.reason === 'undelivered' && remark.text))
    return UNDELIVERED
  if (isCutOffBy('stopped')) return isText ? STOPPED : STOPPED_WORK
  if (isCutOffBy('message')) return MADE_WAY
  // In a bot's conversation, a failure may be about the delivery of an answer that is whole.
  const hasBrokenOff = remarks.some((remark) =>
    remark.type === 'cut_off' ? remark.reason === 'interrupted' : answer.source !== 'bot',
  )
  return hasBrokenOff && isText ? BROKE_OFF : undefined
}
