/** Tells the caller of a sub-agent that did not come to its end what it has said and done. */
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'
import { serializeCall } from '../compression/conversation-summary.ts'

/**
 * In characters. Most sub-agents write nothing before their work is complete, so the results of their calls count as much.
 */
const LONGEST_FINDINGS = 20_000

export function tellFindings(said: string, calls: ToolCallState[]): string {
  const steps = calls.flatMap(({ id, name, input, output }) =>
    output === undefined ? [] : serializeCall({ id, name, input }, output),
  )
  // Cut from the front, since the latest steps tell most.
  return [said, ...steps].join('\n\n').slice(-LONGEST_FINDINGS).trim()
}
