import { findContextTokens } from '../../base/api/context.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useAnsweringModel } from '../models/use-answering-model.ts'
import type { Tone } from '../ui/Badge.tsx'

export interface ContextShare {
  /** In tokens. */
  used: number
  limit: number
  /** At most 100. */
  percent: number
  tone: Tone
}

/** How full the model's context is as far as is known; nothing while either figure is unknown. */
export function useContextShare(sessionId: string): ContextShare | undefined {
  const limit = useAnsweringModel().model?.contextLength ?? 0
  const used = useChatStore((state) => findContextTokens(state.getSessionMessages(sessionId)))
  if (!(limit > 0 && used > 0)) return undefined
  const percent = Math.min(100, (used / limit) * 100)
  return { used, limit, percent, tone: percent > 80 ? 'danger' : percent > 50 ? 'warning' : 'success' }
}
