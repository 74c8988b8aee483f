/** What every service module is given. */
import type { Channel } from './channel/channel.ts'
import type { Previews } from './channel/previews/previews.ts'
import type { Desktop } from './desktop/desktop.ts'

export interface Host {
  channel: Channel
  desktop: Desktop
  previews: Previews
  /**
   * For what begins unasked, such as bots and jobs: it begins once the window shows its first screen, and not when the
   * application is quitting by then. A failure is logged, and costs the others nothing.
   */
  afterStart(task: Task): void
  /**
   * Registers what has to be released at the end. The stages run one after the other, in the order of
   * `STOP_STAGES`; one that takes too long goes on while the next ones stop.
   */
  whenStopping(stage: StopStage, stop: Task): void
  /** Ends the application, as the tray's "Exit" does. */
  quit(): void
}

/** Registers the operations of one service. */
export type Register = (host: Host) => void | Promise<void>

export type Task = () => unknown

export const STOP_STAGES = ['bots', 'mcp servers', 'processes', 'jobs', 'ssh sessions', 'database'] as const
export type StopStage = (typeof STOP_STAGES)[number]
