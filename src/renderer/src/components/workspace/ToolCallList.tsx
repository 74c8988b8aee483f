import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { ToolCallCard } from '../chat/tool-call/ToolCallCard.tsx'

/** The calls of a helper, as the conversation shows its own. */
export function ToolCallList({ calls }: { calls: ToolCallState[] }) {
  return (
    <div className="workspace-calls">
      <div className="ui-steps">
        {calls.map(({ id, name, input, output, status, error, startedAt, completedAt }) => (
          <ToolCallCard
            key={id}
            toolUseId={id}
            {...{ name, input, output, status, error, startedAt, completedAt }}
          />
        ))}
      </div>
    </div>
  )
}
