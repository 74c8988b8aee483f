/** What every service module is given. */
import type { Channel } from './channel/channel.ts'
import type { Previews } from './channel/previews.ts'
import type { Desktop } from './desktop/desktop.ts'

export interface Host {
  channel: Channel
  desktop: Desktop
  previews: Previews
  /**
   * Registers what has to be released at the end. The stages run one after the other, in the order of
   * `STOP_STAGES`; one that takes too long goes on while the next ones stop.
   */
  whenStopping(stage: StopStage, stop: Stop): void
}

/** Serves one service, and starts what it does unasked. */
export type Register = (host: Host) => void | Promise<void>

export type Stop = () => void | Promise<void>

export const STOP_STAGES = ['bots', 'mcp servers', 'processes', 'jobs', 'ssh sessions', 'database'] as const
export type StopStage = (typeof STOP_STAGES)[number]
