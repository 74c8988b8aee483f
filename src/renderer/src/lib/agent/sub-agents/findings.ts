/** What a sub-agent that did not come to its end has said and done, for whoever has called it. */
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'
import { serializeCall } from '../compression/conversation-summary.ts'

/** Most write nothing before their work is complete, so what their calls have shown counts as much. */
const LONGEST_FINDINGS = 20_000

export function tellFindings(said: string, calls: ToolCallState[]): string {
  const steps = calls.flatMap(({ id, name, input, output }) =>
    output === undefined ? [] : serializeCall({ id, name, input }, output),
  )
  // The latest of them know most.
  return [said, ...steps].join('\n\n').slice(-LONGEST_FINDINGS).trim()
}
