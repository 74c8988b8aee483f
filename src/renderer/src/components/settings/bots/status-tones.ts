import type { PluginState } from '#shared/services/bots.ts'
import type { Tone } from '../../ui/Badge.tsx'

const STATUS_TONES: Record<PluginState['status'], Tone | undefined> = {
  running: 'success',
  connecting: 'warning',
  error: 'danger',
  stopped: undefined,
}

/** A running bot with a `reason` can't do all that it should. */
export const toneOf = ({ status, reason }: Pick<PluginState, 'status' | 'reason'>): Tone | undefined =>
  status === 'running' && reason ? 'warning' : STATUS_TONES[status]
