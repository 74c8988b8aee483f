/*
 * Turns the agent's events, one at a time, into rounds of tool calls with their status. Each
 * iteration opens a round, and later events touch only the last one, where a call is found by its
 * id and merged with what is new. A call goes from streaming through waiting and running to
 * completed or error. The lists passed in are never changed; new ones are answered instead.
 */
import { textOf } from '../../base/api/wire-json.ts'
import type { TranslationCall, TranslationRound } from '../../stores/translate/agent-steps.ts'
import type { AgentEvent } from '../agent/types.ts'

const LONGEST_SUBJECT = 40

/** Adds an event of the agent to the rounds that the page shows. Answers the same rounds when nothing shown changes. */
export function followAgent(rounds: TranslationRound[], event: AgentEvent): TranslationRound[] {
  switch (event.type) {
    case 'iteration_start':
      return [...rounds, { calls: [] }]
    case 'tool_use_streaming_start':
      return putCall(rounds, { id: event.toolCallId, tool: event.toolName, status: 'streaming' })
    case 'tool_use_args_delta':
      // Carries no status, so the call keeps the one it has.
      return putCall(rounds, { id: event.toolCallId, ...describe(event.partialInput) })
    case 'tool_use_generated': {
      const { id, input } = event.toolUseBlock
      return putCall(rounds, { id, status: 'waiting', ...describe(input) })
    }
    case 'tool_call_start':
      return putCall(rounds, { id: event.toolCall.id, status: 'running' })
    case 'tool_call_result': {
      const { id, failure } = event.toolCall
      return putCall(rounds, { id, status: failure ? 'error' : 'completed', failure })
    }
    // The calls of a failed attempt are never run.
    case 'attempt_failed':
      // The round itself stays, empty, and can take the calls that come next.
      return changeLast(rounds, () => [])
    default:
      return rounds
  }
}

/**
 * A path goes before a replaced text: 'docs/a.md' gives the subject a.md, and only without a path
 * is the start of `old_string` shown in quotes.
 */
function describe(input: Record<string, unknown>): Pick<TranslationCall, 'subject' | 'length'> {
  const path = textOf(input.file_path)
  const replaced = textOf(input.old_string)
  return {
    length: textOf(input.content)?.length,
    subject: path?.split(/[\\/]/).at(-1) ?? (replaced && `"${replaced.slice(0, LONGEST_SUBJECT)}"`),
  }
}

function putCall(
  rounds: TranslationRound[],
  call: Partial<TranslationCall> & Pick<TranslationCall, 'id'>,
): TranslationRound[] {
  return changeLast(rounds, (calls) => {
    const index = calls.findIndex(({ id }) => id === call.id)
    const earlier = calls[index]
    // An id not seen before in this round is added, whichever event comes first; the defaults fill
    // what that event does not tell.
    if (!earlier) return [...calls, { tool: '', status: 'streaming', ...call }]
    return calls.with(index, { ...earlier, ...call })
  })
}

/**
 * Without any round there is no last one, so the change is dropped and the list stays empty.
 */
const changeLast = (
  rounds: TranslationRound[],
  change: (calls: TranslationCall[]) => TranslationCall[],
): TranslationRound[] =>
  rounds.map((round, index) =>
    index === rounds.length - 1 ? { ...round, calls: change(round.calls) } : round,
  )
