/**
 * A service's filter looks at the whole conversation and goes on refusing for as long as it finds there what it has
 * refused before. So the question whose answer it has ended stays on the screen alone.
 */
import { isTask } from './context.ts'
import { beginWith } from './half-answers.ts'
import { blocksOf, type UnifiedMessage } from './messages.ts'

const WAS_AT_WORK = `<system-reminder>
The user's message before this one and your answer to it are left out, since the filter of your service has refused them. What you had done by then stays done: look at the files before you rely on them.
</system-reminder>`

export function leaveOutFiltered(messages: UnifiedMessage[]): UnifiedMessage[] {
  const left = new Set<UnifiedMessage>()
  const told = new Map<UnifiedMessage, string>()
  for (const [index, answer] of messages.entries()) {
    const isFiltered = blocksOf(answer).some((block) => block.type === 'cut_off' && block.reason === 'filter')
    if (!isFiltered) continue
    const start = messages.slice(0, index).findLastIndex(isTask)
    const next = messages.findIndex((message, at) => at > index && isTask(message))
    const turn = messages.slice(Math.max(start, 0), next < 0 ? undefined : next)
    for (const message of turn) left.add(message)
    const hasWorked = turn.flatMap(blocksOf).some(({ type }) => type === 'tool_use')
    if (messages[next] && hasWorked) told.set(messages[next], WAS_AT_WORK)
  }
  if (!left.size) return messages
  return messages
    .filter((message) => !left.has(message))
    .map((message) => beginWith(told.get(message), message))
}
