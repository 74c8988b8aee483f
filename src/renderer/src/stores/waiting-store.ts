/**
 * What the runs wait for while nothing of their answers arrives: a folder, a busy service, a server that is being
 * connected. The conversation says it in the place of the answer to come. In memory only.
 */
import { create } from 'zustand'
import type { waiting } from '../locales/en/chat/waiting.ts'

export interface Wait {
  sessionId: string
  /** The key of the wait's text. It says nothing of the time, which the window adds and counts by the second. */
  text: keyof typeof waiting
  values?: Record<string, string>
  startedAt: number
  /** For a wait that ends by itself: the time that is left is shown, not the time that has passed. */
  until?: number | undefined
}

interface Waits {
  /** Only waits that last long enough to be shown, the latest last. */
  waits: Wait[]
}

/** A shorter wait needs no explanation, and costs the run nothing. */
const TOLD_AFTER_MS = 1000

export const useWaitingStore = create<Waits>()(() => ({ waits: [] }))

/** Answers the function to call when the wait is over. The end of the run ends it in any case. */
export function tellWaiting(
  { sessionId, whenEnded }: { sessionId: string; whenEnded(task: () => void): void },
  wait: Pick<Wait, 'text' | 'values' | 'until'>,
  toldAfterMs = TOLD_AFTER_MS,
): () => void {
  const told = { ...wait, sessionId, startedAt: Date.now() }
  const timer = setTimeout(
    () => useWaitingStore.setState(({ waits }) => ({ waits: [...waits, told] })),
    toldAfterMs,
  )
  const end = () => {
    clearTimeout(timer)
    useWaitingStore.setState((state) =>
      state.waits.includes(told) ? { waits: state.waits.filter((other) => other !== told) } : state,
    )
  }
  whenEnded(end)
  return end
}
