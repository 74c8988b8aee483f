/** The state of a step. Thinking has only the last two, tool calls have the others. */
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

/** `label` is read aloud, since the colour alone tells nothing to those who cannot see it. */
export function StatusDot({ status, label }: { status: StepStatus; label?: string | undefined }) {
  return (
    <span className="ui-dot" data-status={status}>
      {label && <span className="sr-only">{label}</span>}
    </span>
  )
}
