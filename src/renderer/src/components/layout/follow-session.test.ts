import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('the window follows the conversation on screen', async () => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { useUIStore } = await import('../../stores/ui-store.ts')
  const { followActiveSession } = await import('./follow-session.ts')
  const { keepWindowTitle } = await import('./window-title.ts')
  vi.stubGlobal('document', { title: '' })
  const undoings = [followActiveSession(), keepWindowTitle()]
  const chat = useChatStore.getState()
  const ui = useUIStore.getState
  const look = () => [ui().chatView, ui().mode, ui().previewPanelOpen, document.title]

  await chat.loadFromDb()
  await expect.poll(look).toEqual(['home', 'chat', false, 'Zenthari'])
  const first = chat.createSession('tavrin')
  chat.updateSessionTitle(first, 'Refactor')
  ui().openMarkdownPreview('Notes', '')
  await expect.poll(look).toEqual(['home', 'tavrin', true, 'Refactor — Zenthari'])

  // The mode of the window holds until another conversation comes.
  ui().setMode('chat')
  chat.updateSessionTitle(first, 'Invoices')
  await expect.poll(look).toEqual(['home', 'chat', true, 'Invoices — Zenthari'])
  const second = chat.createSession('chat')
  chat.updateSessionTitle(second, '')
  await expect.poll(look).toEqual(['home', 'chat', false, 'Zenthari'])
  chat.setActiveSession(first)
  await expect.poll(look).toEqual(['home', 'tavrin', false, 'Invoices — Zenthari'])
  for (const undo of undoings) undo()
})

test.each([
  [{ pending: 2, subAgents: 'explorer', isStreaming: true }, '(2 pending) Refactor — Zenthari'],
  [{ subAgents: 'explorer, reviewer', isStreaming: true }, '🧠 explorer, reviewer | Refactor — Zenthari'],
  [{ isStreaming: true }, '⏳ Refactor — Zenthari'],
  [{ sessionTitle: '', isStreaming: true }, '⏳ Zenthari'],
])('the title tells what matters most: %o', async (standing, title) => {
  const { windowTitle } = await import('./window-title.ts')
  const quiet = { sessionTitle: 'Refactor', pending: 0, subAgents: '', isStreaming: false }
  expect(windowTitle({ ...quiet, ...standing })).toBe(title)
})
