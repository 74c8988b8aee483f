/** What has to change in a conversation before it is sent to a model again. */
import { nanoid } from 'nanoid'
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { pairToolCalls } from '../../base/api/tool-call-pairs.ts'
import { endingResult } from './call-endings.ts'
import { isToolResults } from './transcript.ts'

/**
 * Gives each call that a crash has left without a result one that says so. Several may have begun, since sub-agents work
 * side by side. Answers the same list when there is no such call.
 */
export function answerOpenCalls(messages: UnifiedMessage[]): UnifiedMessage[] {
  const answered = new Set<ContentBlock>(pairToolCalls(messages).map(({ call }) => call))
  let completed = messages
  // Goes from the last message to the first, so that what is added moves none that is still to come.
  for (const [index, message] of [...messages.entries()].reverse()) {
    const blocks = blocksOf(message)
    const open = blocks.flatMap((block) => (block.type === 'tool_use' && !answered.has(block) ? [block] : []))
    if (!open[0]) continue
    const results = open.map(({ id, notBegun }) => endingResult(id, notBegun ? 'notBegun' : 'interrupted'))
    const behind = messages.findIndex((other, at) => at > index && !isToolResults(other))
    const end = behind < 0 ? messages.length : behind
    // Calls in a row are of one round, and one message holds the results of a round.
    const isBegun = end > index + 1 && blocks[blocks.indexOf(open[0]) - 1]?.type === 'tool_use'
    const last = isBegun && messages[end - 1]
    completed = last
      ? completed.with(end - 1, { ...last, content: [...blocksOf(last), ...results] })
      : completed.toSpliced(end, 0, { id: nanoid(), role: 'user', content: results, createdAt: Date.now() })
  }
  return completed
}

export function stripSystemReminders(message: UnifiedMessage): UnifiedMessage {
  if (message.role !== 'user' || typeof message.content === 'string') return message
  const content = message.content.filter(
    (block) => block.type !== 'text' || !block.text.trimStart().startsWith('<system-reminder>'),
  )
  return content.length === message.content.length ? message : { ...message, content }
}
