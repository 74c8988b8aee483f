/** A tool call as the cards show it, be it under way or long stored. */
import type { ComponentType } from 'react'
import type {
  CallFailure,
  ReplacedText,
  ToolResultBlock,
  ToolResultContent,
  ToolUseBlock,
} from '../../../base/api/messages.ts'
import type { ToolCallState, ToolCallStatus } from '../../../stores/agent/tool-calls.ts'
import { ending, isEnding, outputUntilEnding } from '../../../stores/chat/call-endings.ts'
import { readEarlierFailure } from '../../../stores/chat/earlier-records.ts'

export interface ToolCallView {
  toolUseId?: string | undefined
  name: string
  /** While the call still arrives, the part that has come. */
  input: Record<string, unknown>
  output?: ToolResultContent | undefined
  /** "unknown" when the run ended before the call did. */
  status: ToolCallStatus | 'unknown'
  failure?: CallFailure | undefined
  startedAt?: number | undefined
  completedAt?: number | undefined
  /** Of a file that was written anew. */
  replaced?: ReplacedText | undefined
}

/** What a card of its own gets; `features/tool-cards.ts` lists the tools that have one. */
export interface ToolCardProps extends ToolCallView {
  /** The message that holds the call is being written right now. */
  isLive: boolean
  /** For the calls within this one, such as those of a sub-agent. */
  cards: ToolCards
}

/** The cards of the tools that have one of their own. */
export type ToolCards = ReadonlyMap<string, ComponentType<ToolCardProps>>

/** What the transcript keeps of a finished call. */
export type StoredResult = Omit<ToolResultBlock, 'type' | 'toolUseId'>

/** `live` is there during the run and until the next one. */
export function viewToolCall(
  { id, name, input, notBegun }: Omit<ToolUseBlock, 'type'>,
  live: ToolCallState | undefined,
  stored: StoredResult | undefined,
): ToolCallView {
  const call = { toolUseId: id, name, input, replaced: stored?.replaced ?? live?.replaced }
  const ended = stored && viewResult(stored)
  if (!live) return { ...call, ...(ended ?? (notBegun ? NOT_BEGUN : { status: 'unknown' })) }
  const { status, startedAt, completedAt } = live
  const failure = status === 'error' ? (live.failure ?? readEarlier(live)) : undefined
  // The stored result is whole; the live one was cut where it is long.
  const output = ended ? ended.output : failure && !hasOutput(failure) ? undefined : live.output
  return { ...call, output, status, failure, startedAt, completedAt }
}

/** Of helpers, the stores keep the calls for as long as their conversation. */
const readEarlier = ({ name, output, error }: ToolCallState & { error?: string }) =>
  readEarlierFailure(name, output, true, error)

const NOT_BEGUN = { status: 'error', failure: ending('notBegun') } as const

/** After a restart nothing tells how far the last call came. The next turn writes the same into the record. */
export const tellInterruption = (call: ToolCallView): ToolCallView =>
  call.status === 'unknown' && !call.failure ? { ...call, failure: ending('interrupted') } : call

function viewResult({ content, failure }: StoredResult): Pick<ToolCallView, 'status' | 'output' | 'failure'> {
  if (!failure) return { status: 'completed', output: content }
  const output = isEnding(failure) ? outputUntilEnding(content) : hasOutput(failure) ? content : undefined
  return { status: 'error', output, failure }
}

/** Most calls that have failed answer with their failure alone; what a command has printed, or a helper has done, shows. */
const hasOutput = (failure: CallFailure) =>
  isEnding(failure) || failure.reason === 'exitCode' || failure.reason === 'subAgent'

/** "0.2s"; nothing for calls whose times are not known. */
export function formatDuration({ startedAt, completedAt }: Pick<ToolCallView, 'startedAt' | 'completedAt'>) {
  if (!startedAt || !completedAt) return undefined
  return `${((completedAt - startedAt) / 1000).toFixed(1)}s`
}
