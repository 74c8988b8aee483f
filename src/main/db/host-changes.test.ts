/** The host's database and the page's own stores in one process, so that both sides can act. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { appendText } from '#renderer/stores/chat/content.ts'
import type { NewMessage } from '#shared/stored-records.ts'
import { joinRuns, openPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { createChannel } from '../channel/channel.ts'
import { type PageServer, startPageServer } from '../channel/server.ts'
import { registerDbHandlers } from '../ipc/db.ts'
import { createStopping } from '../stopping.ts'
import { openConversations } from './host-changes.ts'

const channel = createChannel()
const { whenStopping, stopServices } = createStopping()
/**
 * Shares its channel with the page server below, so a change stored here reaches the page as
 * `DbService.sessionChanged`.
 */
const host = openConversations({ channel })
let home: string
let server: PageServer
let page: Awaited<ReturnType<typeof loadParts>>

// The order matters: the home folder is replaced before anything is stored, and the page's modules
// load only once `openPage` has the address of the running server.
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  registerDbHandlers({ channel, afterStart: () => undefined, whenStopping })
  server = await startPageServer(channel, { page: { directory: home }, dataDir: home })
  openPage(server.address)
  page = await loadParts()
  await joinRuns()
  page.endRunsWithSessions()
  // Following begins before the first load, so that no change can fall unnoticed between the two.
  page.followHostChanges()
  await page.useChatStore.getState().loadFromDb()
})
// The folder goes last, after the page, the server and the services that may still use it have
// ended.
afterAll(async () => {
  page.ipcClient.close()
  server.close()
  await stopServices()
  await rm(home, { recursive: true, force: true })
})

/**
 * Imports at the time of the call, because a static import would evaluate these modules before the
 * server has an address.
 */
async function loadParts() {
  return {
    ...(await import('#renderer/base/ipc/ipc-client.ts')),
    ...(await import('#renderer/lib/agent/host-changes.ts')),
    ...(await import('#renderer/lib/agent/run-control.ts')),
    ...(await import('#renderer/lib/agent/runs.ts')),
    ...(await import('#renderer/stores/chat-store.ts')),
  }
}

/**
 * Reads the state anew each time, as one taken earlier would not show later changes.
 */
const chat = () => page.useChatStore.getState()
const find = (id: string) => chat().sessions.find((session) => session.id === id)
const textsOf = (id: string) =>
  chat()
    .getSessionMessages(id)
    .map(({ content }) => content)
/**
 * The id comes from session and text, as in `bot-one`. The same text twice in one session would
 * therefore replace the first message instead of adding a second.
 */
const message = (sessionId: string, text: string, sortOrder: number): NewMessage => ({
  id: `${sessionId}-${text}`,
  sessionId,
  role: 'user',
  content: JSON.stringify(text),
  createdAt: sortOrder,
  sortOrder,
})
/**
 * Repeats the check until it passes or the time is up. A host call settles once the change is
 * stored and sent, which says nothing about whether the page has taken it in.
 */
const soon = (check: () => void) => vi.waitFor(check, SOON)

test('a conversation that the host begins, renames, fills and deletes is all of that in the window', async () => {
  await host.createSession({ id: 'bot', title: 'oc_1', mode: 'tavrin', createdAt: 1, updatedAt: 1 })
  await soon(() => expect(find('bot')).toMatchObject({ title: 'oc_1', messageCount: 0 }))
  // A conversation begun by the host must not take the user away from what is open.
  expect(chat().activeSessionId).toBeNull()
  await host.addMessage(message('bot', 'one', 0))
  // The messages of a conversation that nobody has opened stay on the disk.
  await soon(() => expect(find('bot')).toMatchObject({ messageCount: 1, messages: [] }))

  chat().setActiveSession('bot')
  await soon(() => expect(textsOf('bot')).toEqual(['one']))
  const [first] = chat().getSessionMessages('bot')
  await host.addMessage(message('bot', 'two', 1))
  await soon(() => expect(textsOf('bot')).toEqual(['one', 'two']))
  // Compares identity, not content: the message already shown has to remain the same object when
  // another one arrives.
  expect(chat().getSessionMessages('bot')[0]).toBe(first)

  // The user pins the conversation in the same moment.
  chat().togglePinSession('bot')
  // The host's patch holds only the title, so the pin set a moment before must survive it.
  await host.updateSession({ id: 'bot', patch: { title: 'Orders' } })
  await soon(() => expect(find('bot')).toMatchObject({ title: 'Orders', pinned: true }))
  await host.clearMessages('bot')
  await soon(() => expect(find('bot')).toMatchObject({ messageCount: 0, messages: [] }))

  // Gives the deletion a run to abort.
  const run = page.startRun('bot')
  await host.deleteSession('bot')
  await soon(() => expect(find('bot')).toBeUndefined())
  expect(run.signal.aborted).toBe(true)
})

test('what the host adds to a conversation that is being answered shows once the answer is there', async () => {
  const id = chat().createSession('tavrin')
  const run = page.startRun(id)
  chat().addMessage(id, { id: 'question', role: 'user', content: 'Why?', createdAt: 1 })
  chat().addMessage(id, { id: 'answer', role: 'assistant', content: '', createdAt: 2 })
  chat().setStreamingMessageId(id, 'answer')
  chat().growMessage(id, 'answer', (message) => appendText(message, 'Be'))
  // The question and the beginning of the answer must be on disk before the host adds its message
  // behind them.
  await chat().whenStored(id)
  await host.addMessage(message(id, 'news', 2))
  await host.updateSession({ id, patch: { title: 'Asked' } })
  // The title was sent after the news on the same channel. Once it shows, the missing 'news' below
  // means that the page holds it back, not that it is still on its way.
  await soon(() => expect(find(id)?.title).toBe('Asked'))
  // The answer must go on from 'Be' to 'Because'. Had the page taken over the stored messages
  // meanwhile, the growing text could have been lost.
  chat().growMessage(id, 'answer', (message) => appendText(message, 'cause'))
  expect(textsOf(id)).toEqual(['Why?', 'Because'])
  page.endRun(run)
  await soon(() => expect(textsOf(id)).toEqual(['Why?', 'Because', 'news']))
  // 'Next' needs a place behind 'news', which the page did not write itself. Loading the
  // conversation again shows whether the order holds.
  chat().addMessage(id, { id: 'next', role: 'user', content: 'Next', createdAt: 3 })
  await chat().whenStored(id)
  await chat().loadSessionMessages(id, true)
  expect(textsOf(id)).toEqual(['Why?', 'Because', 'news', 'Next'])
})
