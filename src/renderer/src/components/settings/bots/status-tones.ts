import type { PluginState } from '#shared/services/bots.ts'
import type { Tone } from '../../ui/Badge.tsx'

/** One that does nothing has no colour. */
const STATUS_TONES: Record<PluginState['status'], Tone | undefined> = {
  running: 'success',
  connecting: 'warning',
  error: 'danger',
  stopped: undefined,
}

/** One that runs, and hears nothing, only seems well. */
export const toneOf = ({ status, reason }: Pick<PluginState, 'status' | 'reason'>): Tone | undefined =>
  status === 'running' && reason ? 'warning' : STATUS_TONES[status]
