/*
 * Checks what the chat store keeps in memory and what reaches the database, with a real host
 * process and its SQLite file. A test changes conversations through `page.chat`, then reloads the
 * page or kills page and host, and looks at what comes back. `app` and `page` are shared and are
 * replaced on the way, so what was taken from `page` before a restart belongs to the old page. The
 * database lives on from test to test, which is why conversations are mostly looked up by id.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, afterEach, beforeAll, beforeEach, expect, type MockInstance, test, vi } from 'vitest'
import { type Application, connect } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { openReloadablePage } from '#tests/support/reloadable-page.ts'
import { SOON } from '#tests/support/soon.ts'
import type { UnifiedMessage } from '../base/api/messages.ts'
import { appendText, appendToolUse, setToolUseInput } from './chat/content.ts'

let app: Application
let page: Awaited<ReturnType<typeof openPage>>

beforeAll(async () => {
  app = await startApplicationForPage()
})
// Reads `app` at the very end, so it closes the host that the last `killAndRestart` started and
// not the first one.
afterAll(() => app.close())
beforeEach(async () => {
  page = await openPage()
})
afterEach(async () => {
  // A test that fails while its timers are faked would otherwise leave them so for `page.end()`
  // and for the tests after it.
  vi.useRealTimers()
  await page.end()
})

/**
 * `most` limits how many conversations are read at the start. `chat` is the state right after
 * loading: its actions go on working, but its `sessions` stay as they were then, so later changes
 * are read through `store.getState()`.
 */
async function openPage(most?: number) {
  const page = await openReloadablePage()
  const { useChatStore } = await import('./chat-store.ts')
  await useChatStore.getState().loadFromDb(most)
  return { ...page, store: useChatStore, chat: useChatStore.getState() }
}

/**
 * The page hears `pagehide` before it ends, so it can still send what waits for a delayed write.
 * `killAndRestart` leaves this out on purpose of its checks: there, only what was already sent may
 * survive.
 */
async function reload() {
  page.dispatch('pagehide')
  await page.end()
  page = await openPage()
}

/** Kills the page and the host before either can write anything more. */
async function killAndRestart() {
  await page.end()
  // What the page sent last has been handled once the host answers this.
  await fetch(new URL(app.address).origin)
  // SIGKILL cannot be caught, so the host gets no chance to write or close anything. The next one
  // starts with the same home and finds the database just as it was left.
  app.process.kill('SIGKILL')
  await once(app.process, 'exit')
  app = await startApplicationForPage({ home: app.home })
  page = await openPage()
}

/**
 * Counts through the whole file, because the tests share one database and ids must not repeat in
 * it. It also serves as `createdAt`, so later messages have later times.
 */
let count = 0
function message(role: UnifiedMessage['role'], content: UnifiedMessage['content'] = ''): UnifiedMessage {
  count++
  return { id: `message-${count}`, role, content, createdAt: count }
}

async function storedTexts(sessionId: string) {
  await page.chat.loadSessionMessages(sessionId, true)
  return page.chat.getSessionMessages(sessionId).map(({ content }) => content)
}

test('what streams is stored every five seconds and when the page is hidden', async () => {
  const { chat } = page
  const id = chat.createSession('chat')
  const answer = message('assistant')
  chat.addMessage(id, message('user', 'Tell me a long story'))
  chat.addMessage(id, answer)
  chat.setStreamingMessageId(id, answer.id)

  // Only these four are faked; other timers, such as `setImmediate`, stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] })
  for (let second = 0; second < 6; second++) {
    // The clock of the machine is set back meanwhile.
    if (second === 1) vi.setSystemTime(Date.now() - 3_600_000)
    // Each second brings four pieces, 250 ms apart. The 20th comes at 4750 ms, and the next step
    // of the clock reaches 5000 ms, when the write falls due. It therefore holds "abcd" five
    // times, and the four pieces of the sixth second are lost with the page.
    for (const piece of ['a', 'b', 'c', 'd']) {
      chat.growMessage(id, answer.id, (message) => appendText(message, piece))
      vi.advanceTimersByTime(250)
    }
  }
  vi.useRealTimers()
  await killAndRestart()
  expect(await storedTexts(id)).toEqual(['Tell me a long story', 'abcd'.repeat(5)])

  // Goes through the new `page.chat`, since the `chat` from above belongs to the page that was
  // killed. No five seconds pass here, so the event alone has to bring the text to the disk.
  page.chat.growMessage(id, answer.id, (message) => appendText(message, ' and so on'))
  page.dispatch('visibilitychange')
  await killAndRestart()
  expect(await storedTexts(id)).toEqual(['Tell me a long story', `${'abcd'.repeat(5)} and so on`])
})

test('a write at once takes the place of the delayed one', async () => {
  const { chat, ipcClient } = page
  const id = chat.createSession('chat')
  const answer = message('assistant')
  chat.addMessage(id, answer)
  const requests = vi.spyOn(ipcClient, 'invoke') as unknown as MockInstance<(name: string) => unknown>
  chat.growMessage(id, answer.id, (message) => appendText(message, 'All'))
  // This write carries the text grown just before as well as the usage. The wait of 600 ms gives a
  // delayed write time to show itself; one more `DbService.updateMessage` would then be counted.
  chat.updateMessage(id, answer.id, { usage: { inputTokens: 3, outputTokens: 1 } })
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(requests.mock.calls.filter(([name]) => name === 'DbService.updateMessage')).toHaveLength(1)
  await reload()
  await page.chat.loadSessionMessages(id)
  expect(page.chat.getSessionMessages(id)).toEqual([
    { ...answer, content: 'All', usage: { inputTokens: 3, outputTokens: 1 } },
  ])
})

test('a long run is on disk after every round, and stands whole in its row once it rests', async () => {
  const id = page.chat.createSession('tavrin')
  const answer = message('assistant')
  page.chat.addMessage(id, answer)
  // One round as a run makes it: text, a call, the call's input, then the usage. Waiting for
  // `whenStored` is what entitles the test to kill the host right after the last round.
  const play = async (round: number) => {
    const call = { type: 'tool_use' as const, id: `call-${round}`, name: 'Write', input: {} }
    page.chat.growMessage(id, answer.id, (message) => appendText(message, `第 ${round} 轮`))
    page.chat.growMessage(id, answer.id, (message) => appendToolUse(message, call))
    // "é" is one unit in a JavaScript string but two bytes in UTF-8, so 2000 of them are 4000
    // bytes. A position counted in one measure and used in the other would damage the text that is
    // read back.
    page.chat.growMessage(id, answer.id, (message) =>
      setToolUseInput(message, call.id, { text: 'é'.repeat(2000) }),
    )
    page.chat.updateMessage(id, answer.id, { usage: { inputTokens: round, outputTokens: 1 } })
    await page.chat.whenStored(id)
  }
  for (let round = 0; round < 12; round++) await play(round)
  const before = page.chat.getSessionMessages(id)
  await killAndRestart()
  await page.chat.loadSessionMessages(id)
  expect(page.chat.getSessionMessages(id)).toEqual(before)

  await play(12)
  await play(13)
  // Opens the host's database file directly, beside the running host. The timeout lets a query
  // wait up to five seconds for a lock instead of failing at once.
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  // The row may lag behind while rounds follow each other, so this waits until it holds the whole
  // content and the latest usage by itself.
  await vi.waitFor(() => {
    const row = disk.prepare('SELECT content, usage FROM messages WHERE id = ?').get(answer.id)
    const [{ content, usage }] = page.chat.getSessionMessages(id) as [UnifiedMessage]
    expect(row).toEqual({ content: JSON.stringify(content), usage: JSON.stringify(usage) })
  }, SOON)
  disk.close()
})

test('a long answer is not written whole again because the results of its calls are stored beside it', async () => {
  const { ipcClient } = await import('../base/ipc/ipc-client.ts')
  const id = page.chat.createSession('tavrin')
  const [answer, results] = [message('assistant', 'x'.repeat(50_000)), message('user', 'one')]
  for (const one of [answer, results]) page.chat.addMessage(id, one)
  // Set up after both messages were added, so their first inserts are not among the calls.
  const invoke = vi.spyOn(ipcClient, 'invoke')
  for (const round of ['first', 'second']) {
    page.chat.growMessage(id, answer.id, (message) => appendText(message, round))
    await page.chat.whenStored(id)
    page.chat.updateMessage(id, results.id, { content: round })
    await page.chat.whenStored(id)
  }
  // `Object(change)` makes reading `id` possible for calls whose argument is missing or a plain
  // string. The changes to `results` are left out by their id. What remains is one full write of
  // the long answer and then one of its end alone, although another message was stored in between.
  const written = invoke.mock.calls.filter(([, change]) => Object(change).id === answer.id)
  invoke.mockRestore()
  expect(written.map(([name]) => name)).toEqual(['DbService.updateMessage', 'DbService.updateMessageEnd'])
})

test('what the database cannot take is stored later, and the user knows until then', async () => {
  const { useUnsavedStore } = await import('../base/ipc/background-writes.ts')
  const { chat } = page
  const id = chat.createSession('chat')
  chat.addMessage(id, message('user', 'one'))
  await storedTexts(id)

  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  // The trigger becomes part of the database file, so it also stops the inserts of the host's own
  // connection. It hits new messages only; it has to be dropped again, or the tests that follow
  // could not store any.
  disk.exec("CREATE TRIGGER full BEFORE INSERT ON messages BEGIN SELECT RAISE(FAIL, 'disk is full'); END")
  chat.addMessage(id, message('user', 'two'))
  chat.updateSessionTitle(id, 'Counting')
  await vi.waitUntil(() => useUnsavedStore.getState().unsaved[id], SOON)
  expect(useUnsavedStore.getState().unsaved).toEqual({
    [id]: { kind: 'conversation', error: 'disk is full' },
  })
  chat.addMessage(id, message('user', 'three'))
  // "two" and "three" cannot be in the table while the trigger stands. Loading the conversation
  // must therefore keep messages that still wait to be written.
  expect(await storedTexts(id)).toEqual(['one', 'two', 'three'])
  disk.exec('DROP TRIGGER full')
  disk.close()
  // Nothing is changed after the trigger is gone: the waiting writes have to be tried again by
  // themselves, and the notice has to go once they succeed.
  await vi.waitUntil(() => !useUnsavedStore.getState().unsaved[id], SOON)

  await reload()
  expect(await storedTexts(id)).toEqual(['one', 'two', 'three'])
  expect(page.chat.sessions).toContainEqual(expect.objectContaining({ id, title: 'Counting' }))
})

test('a window that gave way to another one does not call its changes unsaved', async () => {
  const { useUnsavedStore } = await import('../base/ipc/background-writes.ts')
  const other = connect(app.address)
  // The answer shows that the host has taken up the other connection before this page makes its
  // change.
  await other.invoke('AppInfo.ping')
  page.chat.createSession('chat')
  // Leaves a write the time to be tried and to fail before the list of unsaved changes is looked
  // at.
  await new Promise((resolve) => setTimeout(resolve, 700))
  expect(useUnsavedStore.getState().unsaved).toEqual({})
  other.close()
  // The old page has lost its place at the host, so `afterEach` gets a newly connected one to end.
  page = await openPage()
})

test('a piece of text replaces its message, and all others keep their identity', async () => {
  const { selectSessionList } = await import('./chat/session-list.ts')
  const { chat, store } = page
  const other = chat.createSession('chat')
  const id = chat.createSession('chat')
  const [question, answer, result] = [message('user', 'Why?'), message('assistant'), message('user', [])]
  for (const added of [question, answer, result]) chat.addMessage(id, added)
  const before = store.getState().sessions
  const list = selectSessionList(store.getState())
  chat.growMessage(id, answer.id, (message) => appendText(message, 'Because'))
  // `toBe` asks for the very same object: a growing text must not give the session list a new
  // identity, which would have it drawn again for every piece.
  expect(selectSessionList(store.getState())).toBe(list)
  const after = store.getState().sessions
  // Compares session by session: the one that grew must be a new object, and the others must be
  // the same objects as before.
  expect(after.map((session, index) => session === before[index])).toEqual(
    before.map((session) => session.id !== id),
  )
  expect(after).toContain(before.find((session) => session.id === other))
  const messages = chat.getSessionMessages(id)
  expect([messages[0] === question, messages[1], messages[2] === result]).toEqual([
    true,
    { ...answer, content: 'Because' },
    true,
  ])
})

test('a conversation that was never opened keeps its messages when one is added, cut or replaced', async () => {
  const id = page.chat.createSession('chat')
  for (const text of ['one', 'two', 'three']) page.chat.addMessage(id, message('user', text))
  await reload()
  // This newer conversation is the one whose messages are read at the next start, so those of `id`
  // are not in memory when the changes below are made.
  page.chat.createSession('chat')
  await reload()

  page.chat.addMessage(id, message('user', 'four'))
  page.chat.addMessage(id, message('assistant', 'five'))
  // Places count within what is in memory, here "four" and "five", so 1 removes "five" and not the
  // stored "two". The next two calls must remove nothing: -1 is no place, though `slice(0, -1)`
  // would drop "four", and 1 is now past the end.
  page.chat.truncateMessagesFrom(id, 1)
  page.chat.truncateMessagesFrom(id, -1)
  page.chat.truncateMessagesFrom(id, 1)
  const [four] = page.chat.getSessionMessages(id) as [UnifiedMessage]
  page.chat.replaceSessionMessages(id, [{ ...four, content: 'vier' }])
  await page.chat.loadSessionMessages(id)
  expect(page.chat.getSessionMessages(id).map(({ content }) => content)).toEqual([
    'one',
    'two',
    'three',
    'vier',
  ])
  // The check before this one saw the messages in memory; this one loads them once more, so that
  // the stored order is compared too.
  expect(await storedTexts(id)).toEqual(['one', 'two', 'three', 'vier'])
})

test('an order with gaps and a damaged usage do not keep anyone from reading and cutting', async () => {
  const id = page.chat.createSession('chat')
  const row = { sessionId: id, role: 'user', createdAt: 1 }
  // Written past the store, as an older or damaged database might hold them. The second content
  // cannot be parsed, and the third can but is no list of valid blocks; both are shown as plain
  // text.
  const rows = [
    { ...row, id: 'gap-1', content: '"one"', sortOrder: 3 },
    { ...row, id: 'gap-2', content: 'not JSON', sortOrder: 7, usage: '{"inputTok' },
    { ...row, id: 'gap-3', content: '[null,{"type":"text"}]', sortOrder: 8 },
  ]
  for (const added of rows) await page.ipcClient.invoke('DbService.addMessage', added)
  expect(await storedTexts(id)).toEqual(['one', 'not JSON', '[null,{"type":"text"}]'])
  // The 2 is a place in the list, not a `sortOrder`: only the third row goes. Compared with the
  // orders 3, 7 and 8, it would remove all three.
  page.chat.truncateMessagesFrom(id, 2)
  expect(await storedTexts(id)).toEqual(['one', 'not JSON'])
})

test('removing an answer gives back its question', () => {
  const id = page.chat.createSession('chat')
  const question = message('user', [
    { type: 'text', text: 'Look here' },
    { type: 'image', source: { url: 'x' } },
    { type: 'text', text: 'and there' },
  ])
  const answer = message('assistant', [{ type: 'tool_use', id: 'a', name: 'Read', input: {} }])
  const results = message('user', [{ type: 'tool_result', toolUseId: 'a', content: 'fine' }])
  for (const added of [question, answer, results]) page.chat.addMessage(id, added)
  // The results of the calls go together with the answer, though their role is "user". The
  // question's texts come back joined by a line break, without the image. The second call finds no
  // answer after the question, so it gives null and leaves the question alone.
  expect(page.chat.removeLastAssistantMessage(id)).toBe('Look here\nand there')
  expect(page.chat.removeLastAssistantMessage(id)).toBeNull()
  expect(page.chat.getSessionMessages(id)).toEqual([question])
})

test('a copy and a restored conversation are stored like any other', async () => {
  const { chat } = page
  const id = chat.createSession('tavrin')
  const fields = { title: 'Notes', icon: 'leaf', workingFolder: '/tmp', providerId: 'p', modelId: 'm' }
  chat.updateSessionTitle(id, fields.title)
  chat.updateSessionIcon(id, fields.icon)
  chat.setWorkingFolder(id, fields.workingFolder)
  chat.updateSessionModel(id, fields.providerId, fields.modelId)
  chat.togglePinSession(id)
  chat.addMessage(id, message('user', 'Remember'))
  // Copied before a server is set, so this copy keeps the folder; the one made after
  // `setSshConnectionId` must lose folder and server.
  const copy = await chat.duplicateSession(id)
  chat.setSshConnectionId(id, 'host')
  const copyFromServer = await chat.duplicateSession(id)
  // A deep copy taken before the deletion, so `restoreSession` gets the conversation independent
  // of what the store does with its own object.
  const original = structuredClone(
    chat.getActiveSession() && page.store.getState().sessions.find((session) => session.id === id),
  )
  chat.deleteSession(id)
  if (original) chat.restoreSession(original)

  await reload()
  // Looks into `page` at every call, so it also serves after the second reload.
  const stored = (wanted: string | null) =>
    page.store.getState().sessions.find((session) => session.id === wanted)
  expect(stored(id)).toMatchObject({ ...fields, mode: 'tavrin', pinned: true, sshConnectionId: 'host' })
  expect(stored(copy)).toMatchObject({ ...fields, title: 'Notes（副本）', mode: 'tavrin', pinned: false })
  // The copy works on this machine, where a server's folder means nothing.
  const { workingFolder: folder, sshConnectionId: server } = stored(copyFromServer) ?? {}
  expect([folder, server]).toEqual([undefined, undefined])
  expect([await storedTexts(id), await storedTexts(copy ?? '')]).toEqual([['Remember'], ['Remember']])

  // Clearing has to reach the disk as well: undefined and null both come back as undefined.
  page.chat.setWorkingFolder(id, undefined)
  page.chat.setSshConnectionId(id, null)
  page.chat.togglePinSession(id)
  await reload()
  const { pinned, workingFolder, sshConnectionId } = stored(id) ?? {}
  expect([pinned, workingFolder, sshConnectionId]).toEqual([false, undefined, undefined])
})

test('what a run still writes does not bring its deleted conversation back', async () => {
  const id = page.chat.createSession('chat')
  const answer = message('assistant')
  page.chat.addMessage(id, answer)
  page.chat.setStreamingMessageId(id, answer.id)
  page.chat.growMessage(id, answer.id, (message) => appendText(message, 'I am'))
  page.chat.deleteSession(id)
  expect(page.store.getState().streamingMessageId).toBeNull()
  // The run does not know of the deletion and goes on writing. Neither the growing text nor the
  // new message may create the conversation again, whether it is read by this page or by the next
  // one.
  page.chat.growMessage(id, answer.id, (message) => appendText(message, ' still here'))
  page.chat.addMessage(id, message('user', 'a result'))
  await page.chat.loadFromDb()
  await reload()
  expect(page.store.getState().sessions.find((session) => session.id === id)).toBeUndefined()
})

test('the latest conversation is there before the others, and they leave it as it is', async () => {
  const ids = ['oldest', 'older', 'latest']
  for (const [index, id] of ids.entries()) {
    // 2e12 milliseconds lie in the year 2033, so these three sort before everything that earlier
    // tests left in the database, with "latest" first.
    const times = { createdAt: 1, updatedAt: 2e12 + index }
    await page.ipcClient.invoke('DbService.createSession', { id, title: id, mode: 'chat', ...times })
    const text = { id: `of ${id}`, role: 'user', content: '"Hello"', createdAt: 1, sortOrder: 0 }
    await page.ipcClient.invoke('DbService.addMessage', { sessionId: id, ...text })
  }
  await page.end()
  page = await openPage(1)
  const { sessions } = page.store.getState()
  // `toMatchObject` also compares the length of an array, so exactly one conversation may be
  // there, already with its messages.
  expect(sessions).toMatchObject([{ id: 'latest', messages: [{ content: 'Hello' }] }])
  await page.chat.loadFromDb()
  const all = page.store.getState().sessions
  expect(all.slice(0, 3).map(({ id }) => id)).toEqual(ids.toReversed())
  // The same object as before: loading the rest must not replace the conversation that is already
  // shown.
  expect(all[0]).toBe(sessions[0])
})

test('clearing everything leaves the conversations of bots, now and at the next start', async () => {
  const binding = { pluginId: 'bot', externalChatId: 'plugin:bot:chat:7' }
  const bot = { id: 'bot-chat', title: 'Bot', mode: 'tavrin', createdAt: 1, updatedAt: 1, ...binding }
  // Stored directly through the host with the two fields that tie it to its bot; the page learns
  // of it with the reload below.
  await page.ipcClient.invoke('DbService.createSession', bot)
  page.chat.createSession('chat')
  await reload()
  // A bot's conversation that was deleted by mistake and brought back still belongs to its bot.
  const deleted = page.store.getState().sessions.find(({ id }) => id === bot.id)
  page.chat.deleteSession(bot.id)
  if (deleted) page.chat.restoreSession(deleted)
  page.chat.clearAllSessions()
  // The one entry also shows that the conversations of all earlier tests are gone. None is active
  // now, but the next start picks the bot's, the only one left.
  expect(page.store.getState()).toMatchObject({ sessions: [{ id: bot.id }], activeSessionId: null })
  await reload()
  expect(page.store.getState()).toMatchObject({
    sessions: [{ id: bot.id, ...binding }],
    activeSessionId: bot.id,
  })
})

test('the code mode is for developers', async () => {
  const { useSettingsStore } = await import('./settings-store.ts')
  const id = page.chat.createSession('chat')
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // `map` goes in order, so the first attempt is made with `devMode` off, keeps "chat" and warns;
  // the second is made with it on and switches.
  const modes = [false, true].map((devMode) => {
    useSettingsStore.getState().updateSettings({ devMode })
    page.chat.updateSessionMode(id, 'code')
    return page.store.getState().sessions.find((session) => session.id === id)?.mode
  })
  expect(modes).toEqual(['chat', 'code'])
  expect(warn).toHaveBeenCalledWith('[ChatStore] Cannot switch to code mode: devMode is disabled')
  warn.mockRestore()
})
