/**
 * A service's filter looks at the whole conversation and goes on refusing for as long as it finds there what it has refused
 * before. So a question whose answer was ended by the filter only stays on the screen, and is not sent again.
 */
import { isTask } from './context.ts'
import { isByFilter } from './failure-kind.ts'
import { beginWith, hasBegun } from './half-answers.ts'
import { blocksOf, type UnifiedMessage } from './messages.ts'
import type { APIProvider, StreamEvent } from './provider.ts'
import { readReason } from './reason.ts'
import { ApiStreamError } from './stream-request.ts'
import { startClock } from './timing.ts'

const WAS_AT_WORK = `<system-reminder>
The user's message before this one and your answer to it are left out, since the filter of your service has refused them. What you had done by then stays done: look at the files before you rely on them.
</system-reminder>`

export function leaveOutFiltered(messages: UnifiedMessage[]): UnifiedMessage[] {
  const left = new Set<UnifiedMessage>()
  const told = new Map<UnifiedMessage, string>()
  for (const [index, answer] of messages.entries()) {
    const isFiltered = blocksOf(answer).some((block) => block.type === 'cut_off' && block.reason === 'filter')
    if (!isFiltered) continue
    const asked = messages.slice(0, index).findLastIndex(isTask)
    const earlier = messages.slice(0, asked + 1)
    const answered = earlier.findLastIndex((message) => message.role === 'assistant' && !hasFailed(message))
    // The filter may have refused an earlier question that has no answer either, so that is left out too.
    const start = earlier.findIndex((message, at) => at > answered && isTask(message))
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

/** Whether an answer failed before its first word. A whole answer may be empty, too, as in a group. */
const hasFailed = (answer: UnifiedMessage): boolean =>
  !hasBegun(answer) && blocksOf(answer).some(({ type }) => type === 'failure' || type === 'cut_off')

/**
 * Some filters refuse the request, or report a failure in the middle of the answer. Both become an answer that the filter
 * has cut off.
 */
export function endFiltered(provider: APIProvider): APIProvider {
  return {
    ...provider,
    async *sendMessage(...question) {
      const clock = startClock()
      const end = (message: string): StreamEvent => {
        const explanation = readReason(message)
        const timing = clock.read(0)
        return { type: 'message_end', cutOff: 'filter', ...(explanation && { explanation }), timing }
      }
      try {
        for await (const event of provider.sendMessage(...question)) {
          const { message = '', type = '' } = event.type === 'error' ? event.error : {}
          yield isByFilter({ message, errorType: type }) ? end(message) : event
        }
      } catch (error) {
        if (!(error instanceof ApiStreamError && isByFilter(error))) throw error
        yield end(error.message)
      }
    },
  }
}
