import { CircleCheck, CircleStop, CircleX, LoaderCircle } from 'lucide-react'

/** How each state of a run looks. */
export const RUN_STATES = {
  success: { Icon: CircleCheck, tone: 'success' },
  error: { Icon: CircleX, tone: 'danger' },
  aborted: { Icon: CircleStop, tone: 'warning' },
  running: { Icon: LoaderCircle, tone: 'info' },
} as const
