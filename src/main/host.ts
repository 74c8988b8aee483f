/** What every service module is given. */
import type { Channel } from './channel/channel.ts'
import type { Desktop } from './desktop/desktop.ts'

export interface Host {
  channel: Channel
  desktop: Desktop
  /** Registers what has to be released at the end; the stages run in the order of `STOP_STAGES`. */
  whenStopping(stage: StopStage, stop: Stop): void
}

/** What takes longer, such as saying goodbye to a server, may go on while the next stages stop. */
export type Stop = () => void | Promise<void>

export const STOP_STAGES = ['bots', 'mcp servers', 'processes', 'jobs', 'ssh sessions', 'database'] as const
export type StopStage = (typeof STOP_STAGES)[number]
