/** The header of a sub-agent's stored result, from which its run is shown later. */

import type { TokenUsage, ToolResultContent } from '../../../base/api/messages.ts'
import { META_PREFIX, META_SUFFIX, splitSubAgentHeader } from '../../../base/api/sub-agent-header.ts'
import { cutText } from '../../../base/cut-text.ts'
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'

export interface SubAgentMeta {
  iterations: number
  /** In milliseconds. */
  elapsed: number
  usage: TokenUsage
  toolCalls: SubAgentMetaCall[]
}

/**
 * The output is plain text here even where the call had structured content, since `shortenOutput`
 * turns that into JSON.
 */
export type SubAgentMetaCall = Pick<
  ToolCallState,
  'id' | 'name' | 'input' | 'status' | 'failure' | 'startedAt' | 'completedAt'
> & { output?: string | undefined }

/**
 * In characters, for each field of an input, not for the input as a whole.
 */
const INPUT_LIMIT = 2000
const OUTPUT_LIMIT = 6000

export function writeSubAgentHeader(
  { iterations, elapsed, usage }: Omit<SubAgentMeta, 'toolCalls'>,
  toolCalls: ToolCallState[],
): string {
  const meta: SubAgentMeta = { iterations, elapsed, usage, toolCalls: toolCalls.map(shorten) }
  return META_PREFIX + JSON.stringify(meta) + META_SUFFIX
}

/**
 * Gives back the whole output, without `meta`, when there is no header or its JSON cannot be
 * parsed, so no text is lost.
 */
export function parseSubAgentMeta(output: string): { meta?: SubAgentMeta; text: string } {
  const { header, body } = splitSubAgentHeader(output)
  if (header === undefined) return { text: output }
  try {
    return { meta: JSON.parse(header), text: body }
  } catch {
    return { text: output }
  }
}

function shorten(call: ToolCallState): SubAgentMetaCall {
  const { id, name, status, output, failure, startedAt, completedAt } = call
  const input = Object.fromEntries(
    Object.entries(call.input).map(([field, value]) => [field, shortenInput(value)]),
  )
  return {
    id,
    name,
    input,
    status,
    output: shortenOutput(output),
    failure,
    startedAt,
    completedAt,
  } as SubAgentMetaCall
}

/**
 * Only strings directly in the input are cut; numbers, arrays and objects stay as they are,
 * whatever their size. Of 2500 characters the first 2000 stay, followed by `... [2500 chars]`.
 */
function shortenInput(value: unknown): unknown {
  if (typeof value !== 'string' || value.length <= INPUT_LIMIT) return value
  return `${value.slice(0, INPUT_LIMIT)}... [${value.length} chars]`
}

/**
 * A call without output stays without one: `JSON.stringify(undefined)` gives undefined, and the
 * header then leaves the field out.
 */
function shortenOutput(output: ToolResultContent | undefined): string | undefined {
  const text = typeof output === 'string' ? output : JSON.stringify(output)
  return text === undefined ? undefined : cutText(text, OUTPUT_LIMIT)
}
