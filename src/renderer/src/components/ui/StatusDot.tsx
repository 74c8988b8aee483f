/** How a step stands: thinking has the last two, tool calls the others. */
export type StepStatus =
  | 'streaming'
  | 'waiting'
  | 'pending_approval'
  | 'running'
  | 'completed'
  | 'error'
  | 'unknown'
  | 'thinking'
  | 'thought'

/** Its colour alone tells nothing to those who cannot see it: `label` is read aloud. */
export function StatusDot({ status, label }: { status: StepStatus; label?: string | undefined }) {
  return (
    <span className="ui-dot" data-status={status}>
      {label && <span className="sr-only">{label}</span>}
    </span>
  )
}
