import type { Done, Failed } from '../answers.ts'

export interface NotifyService {
  showNotification(args: Partial<Toast>): Done | Failed
  postSessionMessage(args: SessionNotice): Done | Failed
}

export interface NotifyEvents {
  toast: Toast
  sessionMessage: SessionNotice
}

export interface Toast {
  /** A newer one of the same id takes its place. */
  id?: string | undefined
  /**
   * How far something is, from 0 to 1; null while nobody can tell. It then stays until another one of its id says without
   * a progress how it ended.
   */
  progress?: number | null | undefined
  title: string
  body: string
  /** An agent has written it, and the notice says so. Else its text stands as it is. */
  isMarkdown?: boolean | undefined
  type: string
  /** Of this machine, where the files lie that it links to. */
  folder?: string | undefined
  /** Milliseconds. */
  duration: number
  /** Stays until the user dismisses it. */
  persistent: boolean
}

export interface SessionNotice {
  sessionId: string
  title: string
  body: string
}
