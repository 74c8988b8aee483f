/*
 * Turns the stored calls into views and draws a card for each, in the order given.
 */
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { viewToolCall } from '../chat/tool-call/call-view.ts'
import { ToolCallCard } from '../chat/tool-call/ToolCallCard.tsx'
import { useCommandStates } from '../chat/tool-call/use-tool-calls.ts'

/** The calls of a sub-agent or teammate, drawn as in the conversation. */
export function ToolCallList({ calls }: { calls: ToolCallState[] }) {
  // The hook takes the whole list at once, so it runs once per render however many calls there
  // are.
  const views = useCommandStates(calls.map((call) => viewToolCall(call, call, undefined)))
  return (
    <div className="workspace-calls">
      <div className="ui-steps">
        {views.map((call) => (
          <ToolCallCard key={call.toolUseId} {...call} />
        ))}
      </div>
    </div>
  )
}
