/*
 * Checks how the window, the chat store and the provider store keep in step as conversations are
 * opened, left and begun, and how the window title is put together. The page's modules are
 * imported within the tests, so they load after `beforeAll` has started the application. The
 * stores are shared by the tests of this file, so each test that follows the session also stops
 * doing so at its end.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
  // Callbacks for a frame are never run here; the caller just gets 0 as its handle.
  vi.stubGlobal('requestAnimationFrame', () => 0)
})
afterAll(() => app.close())

test('the window follows the conversation on screen', async () => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { useUIStore } = await import('../../stores/ui-store.ts')
  const { chooseMode } = await import('./choose-mode.ts')
  const { openSession, startConversation } = await import('../session-list/open-session.ts')
  const { followActiveSession } = await import('./follow-session.ts')
  const { keepWindowTitle } = await import('./window-title.ts')
  // A plain object is enough to catch the title, and it has to stand before `keepWindowTitle`
  // starts.
  vi.stubGlobal('document', { title: '' })
  const undoings = [followActiveSession(), keepWindowTitle()]
  // A snapshot: its actions stay usable, but its data fields grow old. `ui` is the getter itself,
  // so each `ui()` reads the present state.
  const chat = useChatStore.getState()
  const ui = useUIStore.getState
  const look = () => [ui().chatView, ui().mode, ui().previewPanelOpen, document.title]

  await chat.loadFromDb()
  await expect.poll(look).toEqual(['home', 'chat', false, 'Zenthari'])
  const first = chat.createSession('tavrin')
  chat.updateSessionTitle(first, 'Refactor')
  ui().openFilePreview('/notes.md')
  await expect.poll(look).toEqual(['session', 'tavrin', true, 'Refactor — Zenthari'])
  // With a conversation on screen the mode is written to that conversation, and the window takes
  // it over through `followActiveSession`.
  chooseMode('chat')
  expect(chat.getActiveSession()?.mode).toBe('chat')
  await expect.poll(look).toEqual(['session', 'chat', true, 'Refactor — Zenthari'])

  // A conversation comes back from the home page with its side panels, and another one opens without them.
  startConversation()
  // The id is now null, but `followActiveSession` still remembers `first`. Coming back to the same
  // id closes nothing, so the preview stays `true` throughout.
  await expect.poll(look).toEqual(['home', 'chat', true, 'Zenthari'])
  openSession(first)
  await expect.poll(look).toEqual(['session', 'chat', true, 'Refactor — Zenthari'])
  // The new id differs from the remembered one, which closes the preview: the third value turns
  // `false`.
  chat.createSession('tavrin')
  await expect.poll(look).toEqual(['session', 'tavrin', false, '新会话 — Zenthari'])
  chat.clearAllSessions()
  // Nothing was chosen for the next conversation, so the window keeps the mode of the last one.
  await expect.poll(look).toEqual(['home', 'tavrin', false, 'Zenthari'])
  for (const undo of undoings) undo()
})

test('what is chosen for a conversation waits until it begins, and touches no other', async () => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { useProviderStore } = await import('../../stores/provider-store.ts')
  const { useUIStore } = await import('../../stores/ui-store.ts')
  const { followActiveSession } = await import('./follow-session.ts')
  const { chooseMode } = await import('./choose-mode.ts')
  const { chooseModel } = await import('../models/choose-model.ts')
  const { chooseFolder } = await import('../folder-dialog/working-folder.ts')
  const { openSession, startConversation } = await import('../session-list/open-session.ts')
  // Done before the provider is added, so that stored state loaded later cannot replace it.
  await useProviderStore.persist.rehydrate()
  const stop = followActiveSession()
  const chat = useChatStore.getState()
  const ui = useUIStore.getState
  const models = ['small', 'large'].map((id) => ({ id, name: id, enabled: true }))
  const provider = {
    id: 'p',
    name: 'P',
    type: 'openai-chat',
    apiKey: 'key',
    baseUrl: 'http://localhost',
  } as const
  useProviderStore.getState().addProvider({ ...provider, enabled: true, createdAt: 1, models })
  const look = () => [ui().mode, ui().planMode, useProviderStore.getState().activeModelId]
  // The new conversation is active at once, so `chooseModel` below gives 'small' to it.
  const other = chat.createSession('chat')
  chooseModel('p', 'small')

  // From here no conversation is active, so the choices that follow wait for the next one.
  startConversation()
  chooseMode('tavrin')
  chooseModel('p', 'large')
  chooseFolder({ path: '/work' })
  ui().enterPlanMode()
  openSession(other)
  // Read without polling, since the store calls its subscribers within the change itself. `other`
  // still has its own mode and model.
  expect(look()).toEqual(['chat', false, 'small'])
  startConversation()
  expect(look()).toEqual(['tavrin', true, 'large'])

  // The conversation that begins takes over what was waiting: mode, model and folder.
  const begun = chat.createSession(ui().mode)
  expect(chat.getActiveSession()).toMatchObject({ mode: 'tavrin', modelId: 'large', workingFolder: '/work' })
  openSession(other)
  expect(chat.getActiveSession()).toMatchObject({ mode: 'chat', modelId: 'small' })
  // '/work' was chosen for the next conversation and must not reach this one.
  expect(chat.getActiveSession()?.workingFolder).toBeUndefined()
  openSession(begun)
  expect(look()).toEqual(['tavrin', true, 'large'])
  startConversation()
  // The choices are used up: `nextSession` is empty and plan mode is off, while mode and model
  // stay as in the conversation just left.
  expect([...look(), chat.getActiveSession(), useChatStore.getState().nextSession]).toEqual([
    'tavrin',
    false,
    'large',
    undefined,
    {},
  ])
  stop()
})

// Pending items win over sub-agents, and these over streaming. The first case has all three, yet
// its title names only the 2 pending items.
test.each([
  [{ pending: 2, subAgents: 'explorer', isStreaming: true }, '（2 项待处理） Refactor — Zenthari'],
  [{ subAgents: 'explorer, reviewer', isStreaming: true }, '🧠 explorer, reviewer | Refactor — Zenthari'],
  [{ isStreaming: true }, '⏳ Refactor — Zenthari'],
  [{ sessionTitle: '', isStreaming: true }, '⏳ Zenthari'],
])('the title tells what matters most: %o', async (standing, title) => {
  const { windowTitle } = await import('./window-title.ts')
  // Each case overrides only the fields it names.
  const quiet = { sessionTitle: 'Refactor', pending: 0, subAgents: '', isStreaming: false }
  expect(windowTitle({ ...quiet, ...standing })).toBe(title)
})
