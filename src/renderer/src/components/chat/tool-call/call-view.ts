/** A tool call as the cards show it, be it under way or long stored. */
import type { ComponentType } from 'react'
import type { ReplacedText, ToolResultContent, ToolUseBlock } from '../../../base/api/messages.ts'
import { readExitCode, readFailure } from '../../../lib/agent/call-failure.ts'
import type { ToolCallState, ToolCallStatus } from '../../../stores/agent/tool-calls.ts'
import { callEndings, readEnding } from '../../../stores/chat/call-endings.ts'
import { isSameFailure } from './known-endings.ts'

export interface ToolCallView {
  toolUseId?: string | undefined
  name: string
  /** While the call still arrives, the part that has come. */
  input: Record<string, unknown>
  output?: ToolResultContent | undefined
  /** "unknown" when the run ended before the call did. */
  status: ToolCallStatus | 'unknown'
  error?: string | undefined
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
export interface StoredResult {
  content: ToolResultContent
  isError?: boolean | undefined
  replaced?: ReplacedText | undefined
}

/** `live` is there during the run and until the next one. */
export function viewToolCall(
  { id, name, input, notBegun }: Omit<ToolUseBlock, 'type'>,
  live: ToolCallState | undefined,
  stored: StoredResult | undefined,
): ToolCallView {
  const call = { toolUseId: id, name, input, replaced: stored?.replaced ?? live?.replaced }
  const ended = stored && viewResult(stored)
  if (!live) return { ...call, ...(ended ?? (notBegun ? NOT_BEGUN : { status: 'unknown' })) }
  const { output, status, error, startedAt, completedAt } = live
  // The stored result is whole; the live one was cut where it is long.
  return { ...call, output: ended?.output ?? output, status, error, startedAt, completedAt }
}

const NOT_BEGUN = { status: 'error', error: callEndings.notBegun } as const

/** After a restart nothing tells how far the last call came. The next turn writes the same into the record. */
export const tellInterruption = (call: ToolCallView): ToolCallView =>
  call.status === 'unknown' && !call.error ? { ...call, error: callEndings.interrupted } : call

function viewResult(stored: StoredResult): Pick<ToolCallView, 'status' | 'output' | 'error'> {
  const { content, isError } = stored
  return { output: content, status: isError ? 'error' : 'completed', ...readEnding(stored) }
}

/** Tools that change files; they answer `success`. */
const FILE_TOOLS = new Set(['Write', 'Edit', 'MultiEdit', 'Delete'])

/**
 * Tools that fail answer so in their output, for the model to read: this gives the call with that failure as its error.
 * A command that has failed keeps its output, which tells why. In older conversations such calls count as completed.
 */
export function withFailure<View extends ToolCallView>(call: View): View {
  const { name, status, output, error } = call
  // A refusal is stored as the result too.
  if (error) return isSameFailure(output, error) ? { ...call, output: undefined } : call
  if (typeof output !== 'string') return call
  if (status !== 'error' && status !== 'completed') return call
  if (readExitCode(name, output)) return { ...call, status: 'error' }
  // One in the background has answered before it failed.
  if (name === 'Bash' && output.startsWith('{"processId"')) return call
  if (status === 'error') return { ...call, error: readFailure(output) ?? output, output: undefined }
  const failure = readFailure(output) ?? (FILE_TOOLS.has(name) ? readUnsuccessful(output) : undefined)
  return failure === undefined ? call : { ...call, status: 'error', error: failure, output: undefined }
}

/** Older results are plain sentences. */
function readUnsuccessful(output: string): string | undefined {
  return output && !output.includes('success') ? output : undefined
}

/** "0.2s"; nothing for calls whose times are not known. */
export function formatDuration({ startedAt, completedAt }: Pick<ToolCallView, 'startedAt' | 'completedAt'>) {
  if (!startedAt || !completedAt) return undefined
  return `${((completedAt - startedAt) / 1000).toFixed(1)}s`
}
