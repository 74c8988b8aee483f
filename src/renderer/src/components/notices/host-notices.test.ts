/*
 * Sends notices through a started application and checks what the page's handlers make of them.
 * Messages for conversations end up in the chat store, toasts in the notice store. Both arrive as
 * events, so the test polls the stores instead of reading them right after a call.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Toast } from '#shared/services/notify.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('a notice for a conversation waits until its run has ended, and one for a deleted conversation goes', async () => {
  // Imported inside the test, so that `beforeAll` has started the application first.
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { endRun, startRun } = await import('../../lib/agent/runs.ts')
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { useNotifyStore } = await import('../../stores/notify-store.ts')
  const { addSessionNotices, showHostNotices } = await import('./host-notices.ts')
  const undoings = [addSessionNotices(), showHostNotices()]
  const chat = useChatStore.getState()
  const [busy, idle] = [chat.createSession('tavrin'), chat.createSession('tavrin')]
  const run = startRun(busy)

  const post = (sessionId: string) =>
    ipcClient.invoke('NotifyService.postSessionMessage', { sessionId, title: 'Report', body: 'Two files' })
  // `idle` comes last: once its message is there, the empty list of `busy` shows a notice held
  // back, not one still to be sent.
  for (const sessionId of [busy, 'deleted', idle]) await post(sessionId)
  const read = (id: string) => chat.getSessionMessages(id).map(({ role, content }) => [role, content])
  const message = ['assistant', '<system-reminder>\n**Report**\n</system-reminder>\n\nTwo files']
  await vi.waitFor(() => expect(read(idle)).toEqual([message]), SOON)
  expect(read(busy)).toEqual([])
  // The held notice is added during this call, as its conversation is already loaded, so the next
  // line needs no waiting.
  endRun(run)
  expect(read(busy)).toEqual([message])

  const show = (toast: Partial<Toast>) => ipcClient.invoke('NotifyService.showNotification', toast)
  await show({ id: 'download', title: 'Half', progress: 0.5 })
  await show({ title: 'Other' })
  // The same id replaces the first toast in its place, before `Other`. The unknown type becomes
  // `info`, and the old progress of 0.5 must not survive.
  await show({ id: 'download', title: 'Done', type: 'party' })
  const list = () => useNotifyStore.getState().items
  await vi.waitFor(() => expect(list().map(({ title }) => title)).toEqual(['Done', 'Other']), SOON)
  expect(list()[0]).toMatchObject({ id: 'download', type: 'info', duration: 4000 })
  expect(list()[0]).not.toHaveProperty('progress')
  for (const undo of undoings) undo()
  ipcClient.close()
})
