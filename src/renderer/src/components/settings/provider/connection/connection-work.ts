/** Which providers are being asked right now. It outlives the panel, whose user may look at another one meanwhile. */
import { create } from 'zustand'

export type Work = 'checking' | 'fetching'

export const useConnectionWork = create<Record<Work, readonly string[]>>(() => ({
  checking: [],
  fetching: [],
}))

/** One at a time for each provider. */
export async function whileMarked(work: Work, providerId: string, run: () => Promise<void>): Promise<void> {
  if (useConnectionWork.getState()[work].includes(providerId)) return
  useConnectionWork.setState((state) => ({ [work]: [...state[work], providerId] }))
  try {
    await run()
  } finally {
    useConnectionWork.setState((state) => ({ [work]: state[work].filter((id) => id !== providerId) }))
  }
}
