import type { Done } from '../answers.ts'

export interface NotifyService {
  showNotification(args: Partial<Toast>): Done | { success: false; error: string }
  postSessionMessage(args: SessionNotice): Done | { success: false; error: string }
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
