/** How a step stands: tool calls have the first five, thinking the last two. */
export type StepStatus =
  'streaming' | 'pending_approval' | 'running' | 'completed' | 'error' | 'unknown' | 'thinking' | 'thought'

/** Its colour alone tells nothing to those who cannot see it: `label` is read aloud. */
export function StatusDot({ status, label }: { status: StepStatus; label?: string | undefined }) {
  return (
    <span className="ui-dot" data-status={status}>
      {label && <span className="sr-only">{label}</span>}
    </span>
  )
}
