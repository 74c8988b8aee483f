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
  /** What the file held before it was written anew. */
  replaced?: ReplacedText | undefined
}

/** What a card of its own gets; `features/tool-cards.ts` lists the tools that have one. */
export interface ToolCardProps extends ToolCallView {
  /** The message that holds the call is being written right now. */
  isLive: boolean
  /** For the calls within this one, such as those of a sub-agent. */
  cards: ToolCards
}

/** The tools that have a card of their own, with that card. */
export type ToolCards = ReadonlyMap<string, ComponentType<ToolCardProps>>

/** What the transcript keeps of a finished call. */
export type StoredResult = Omit<ToolResultBlock, 'type' | 'toolUseId'>

/** Joins what is known of a call. `live` is its state in the latest run, and is dropped when the next run begins. */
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
  // Prefers the stored output, which is complete: a long one is shortened in `live`.
  const output = ended ? ended.output : failure && !hasOutput(failure) ? undefined : live.output
  return { ...call, output, status, failure, startedAt, completedAt }
}

/**
 * The calls of sub-agents are kept with their conversation, so some were stored by earlier versions, without a `failure`.
 */
const readEarlier = ({ name, output, error }: ToolCallState & { error?: string }) =>
  readEarlierFailure(name, output, true, error)

const NOT_BEGUN = { status: 'error', failure: ending('notBegun') } as const

/** After a restart, nothing tells how far the last call came, so it shows as interrupted. The next turn stores the same. */
export const tellInterruption = (call: ToolCallView): ToolCallView =>
  call.status === 'unknown' && !call.failure ? { ...call, failure: ending('interrupted') } : call

function viewResult({ content, failure }: StoredResult): Pick<ToolCallView, 'status' | 'output' | 'failure'> {
  if (!failure) return { status: 'completed', output: content }
  const output = isEnding(failure) ? outputUntilEnding(content) : hasOutput(failure) ? content : undefined
  return { status: 'error', output, failure }
}

/** Whether a failed call has more to show than its failure: what a command has printed, or a sub-agent has done. */
const hasOutput = (failure: CallFailure) =>
  isEnding(failure) || failure.reason === 'exitCode' || failure.reason === 'subAgent'

/** "0.2s"; nothing for calls whose times are not known. */
export function formatDuration({ startedAt, completedAt }: Pick<ToolCallView, 'startedAt' | 'completedAt'>) {
  if (!startedAt || !completedAt) return undefined
  return `${((completedAt - startedAt) / 1000).toFixed(1)}s`
}
