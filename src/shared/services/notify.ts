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
   * How far the work is, from 0 to 1; null while nobody can tell. The notice then stays until a newer one of its id, without
   * a progress, says how the work ended.
   */
  progress?: number | null | undefined
  title: string
  body: string
  /** An agent has written the text, and the notice says so. Other texts are shown as they are. */
  isMarkdown?: boolean | undefined
  type: string
  /** The folder of this machine that holds the files to which the text links. */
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
