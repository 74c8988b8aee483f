/*
 * Checks that `showIn` holds back what belongs to a session in the background, and shows only the
 * latest of it on return.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('what an agent shows behind another conversation waits until its user comes back', async () => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { showIn, showOnReturn } = await import('./show-in.ts')
  const stop = showOnReturn()
  const { createSession, setActiveSession } = useChatStore.getState()
  const [own, other] = [createSession('tavrin'), createSession('tavrin')]
  const [early, late] = [vi.fn(), vi.fn()]
  showIn(own, early)
  showIn(own, late)
  setActiveSession(other)
  setActiveSession(own)
  // The waiting call runs from a timer after the switch, so it has not happened yet when
  // `setActiveSession` returns.
  await vi.waitFor(() => expect(late).toHaveBeenCalledOnce())
  expect(early).not.toHaveBeenCalled()
  // The session is active now, so this runs within the call itself.
  showIn(own, early)
  expect(early).toHaveBeenCalledOnce()
  stop()
})
