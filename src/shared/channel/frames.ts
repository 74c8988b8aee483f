/** The messages that travel on the socket between the page and the host. */

export type PageFrame = RequestFrame | { cancel: number }

/** Without an `id` nobody waits for an answer. */
export interface RequestFrame {
  id?: number
  name: string
  args: unknown
}

export type HostFrame =
  /** The first message: this page is the one that the host works for now. `dataDir` is the application's own folder. */
  | { welcome: true; dataDir: string }
  | { answer: number; value: unknown }
  | { answer: number; error: { message: string; code?: string } }
  | { event: string; payload: unknown; sequence: number }
  /** Another page has taken over; this one gets nothing more. */
  | { replaced: true }
  /** In place of the welcome: agents or the like are at work in another window. This page may come again and take over. */
  | { occupied: WorkInWindow }

/** The work that ends when its window closes, named in the user's language. */
export interface WorkInWindow {
  names: string
  language: string
}
