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
  title: string
  body: string
  type: string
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
