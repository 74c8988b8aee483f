import type { PluginState } from '#shared/services/bots.ts'
import type { Tone } from '../../ui/Badge.tsx'

/** One that does nothing has no colour. */
export const STATUS_TONES: Record<PluginState['status'], Tone | undefined> = {
  running: 'success',
  connecting: 'warning',
  error: 'danger',
  stopped: undefined,
}
