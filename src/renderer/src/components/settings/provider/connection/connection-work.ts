/** The providers that are being asked right now. Outlives the panel, since the user may look at another one meanwhile. */
import { create } from 'zustand'

export type Work = 'checking' | 'fetching'

export const useConnectionWork = create<Record<Work, readonly string[]>>(() => ({
  checking: [],
  fetching: [],
}))

/** Does nothing while the same work is already being done for this provider. */
export async function whileMarked(work: Work, providerId: string, run: () => Promise<void>): Promise<void> {
  if (useConnectionWork.getState()[work].includes(providerId)) return
  useConnectionWork.setState((state) => ({ [work]: [...state[work], providerId] }))
  try {
    await run()
  } finally {
    useConnectionWork.setState((state) => ({ [work]: state[work].filter((id) => id !== providerId) }))
  }
}
