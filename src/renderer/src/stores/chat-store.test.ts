import { once } from 'node:events'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import type { Application } from '../../../../tests/support/application.ts'
import { startApplicationForPage } from '../../../../tests/support/page-modules.ts'
import type { UnifiedMessage } from '../lib/api/messages.ts'

let app: Application
let page: Awaited<ReturnType<typeof openPage>>

beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())
beforeEach(async () => {
  page = await openPage()
})
afterEach(async () => {
  vi.useRealTimers()
  await endPage()
})

/** The page's modules afresh, as after a reload, with events that only they hear. */
async function openPage() {
  const events = new EventTarget()
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events))
  vi.resetModules()
  const { ipcClient } = await import('../lib/ipc/ipc-client.ts')
  const ended = endAnswers(ipcClient)
  const { useChatStore } = await import('./chat-store.ts')
  await useChatStore.getState().loadFromDb()
  return { events, ended, ipcClient, store: useChatStore, chat: useChatStore.getState() }
}

/** A page that has ended hears no answer any more, not even a failure. */
function endAnswers(client: ChannelClient) {
  const ended = new AbortController()
  const invoke = client.invoke as (...args: unknown[]) => Promise<unknown>
  client.invoke = ((...args: unknown[]) =>
    new Promise((resolve, reject) => {
      const unlessEnded = (settle: (value: unknown) => void) => (value: unknown) =>
        ended.signal.aborted || settle(value)
      invoke(...args).then(unlessEnded(resolve), unlessEnded(reject))
    })) as ChannelClient['invoke']
  return ended
}

async function reload() {
  page.events.dispatchEvent(new Event('pagehide'))
  await endPage()
  page = await openPage()
}

async function endPage() {
  // The host handles requests in the order in which they were sent, so it has all of them now.
  await page.ipcClient.invoke('DbService.countMessages', '')
  page.ended.abort()
  page.ipcClient.close()
}

/** Neither the page nor the host gets the chance to write anything more. */
async function killAndRestart() {
  await endPage()
  app.process.kill('SIGKILL')
  await once(app.process, 'exit')
  app = await startApplicationForPage({ home: app.home })
  page = await openPage()
}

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

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (let second = 0; second < 6; second++) {
    for (const piece of ['a', 'b', 'c', 'd']) {
      chat.appendTextDelta(id, answer.id, piece)
      vi.advanceTimersByTime(250)
    }
  }
  vi.useRealTimers()
  await killAndRestart()
  expect(await storedTexts(id)).toEqual(['Tell me a long story', 'abcd'.repeat(5)])

  page.chat.appendTextDelta(id, answer.id, ' and so on')
  page.events.dispatchEvent(new Event('visibilitychange'))
  await killAndRestart()
  expect(await storedTexts(id)).toEqual(['Tell me a long story', `${'abcd'.repeat(5)} and so on`])
})

test('a write at once takes the place of the delayed one', async () => {
  const { chat, ipcClient } = page
  const id = chat.createSession('chat')
  const answer = message('assistant')
  chat.addMessage(id, answer)
  const requests = vi.spyOn(ipcClient, 'invoke')
  chat.appendTextDelta(id, answer.id, 'All')
  chat.updateMessage(id, answer.id, { usage: { inputTokens: 3, outputTokens: 1 } })
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(requests.mock.calls.filter(([name]) => name === 'DbService.updateMessage')).toHaveLength(1)
  await reload()
  await page.chat.loadSessionMessages(id)
  expect(page.chat.getSessionMessages(id)).toEqual([
    { ...answer, content: 'All', usage: { inputTokens: 3, outputTokens: 1 } },
  ])
})

test('what the database cannot take is stored later, and the user knows until then', async () => {
  const { useUnsavedStore } = await import('./background-writes.ts')
  const { chat } = page
  const id = chat.createSession('chat')
  chat.addMessage(id, message('user', 'one'))
  await storedTexts(id)

  const disk = new DatabaseSync(join(app.dataDir, 'data.db'))
  disk.exec("CREATE TRIGGER full BEFORE INSERT ON messages BEGIN SELECT RAISE(FAIL, 'disk is full'); END")
  chat.addMessage(id, message('user', 'two'))
  chat.updateSessionTitle(id, 'Counting')
  await vi.waitUntil(() => useUnsavedStore.getState().unsaved[id], { timeout: 5000 })
  expect(useUnsavedStore.getState().unsaved).toEqual({
    [id]: { kind: 'conversation', reason: 'disk is full' },
  })
  chat.addMessage(id, message('user', 'three'))
  expect(await storedTexts(id)).toEqual(['one', 'two', 'three'])
  disk.exec('DROP TRIGGER full')
  disk.close()
  await vi.waitUntil(() => !useUnsavedStore.getState().unsaved[id], { timeout: 5000 })

  await reload()
  expect(await storedTexts(id)).toEqual(['one', 'two', 'three'])
  expect(page.chat.sessions).toContainEqual(expect.objectContaining({ id, title: 'Counting' }))
})

/** Plays the user and the agents for a while, and keeps the books by itself. */
test.each([1, 2, 3])('memory, database and the order of both agree after any actions (%i)', async (seed) => {
  const random = createRandom(seed)
  const books = new Map<string, string[]>()
  const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)] as Item
  const texts = (id: string) => books.get(id) as string[]
  const textOf = ({ content }: UnifiedMessage) => content as string
  const running: Promise<unknown>[] = []

  const actions: ((id: string) => unknown)[] = [
    (id) => add(id, 'user'),
    (id) => add(id, 'assistant'),
    (id) => add(id, 'assistant'),
    (id) => {
      const last = page.chat.getSessionMessages(id).at(-1)
      if (!last) return
      page.chat.appendTextDelta(id, last.id, '+')
      texts(id).push(`${texts(id).pop()}+`)
    },
    async (id) => {
      await page.chat.loadSessionMessages(id)
      const index = Math.floor(random() * (texts(id).length + 4)) - 2
      page.chat.truncateMessagesFrom(id, index)
      if (index >= 0) texts(id).splice(index)
    },
    async (id) => {
      await page.chat.loadSessionMessages(id)
      const messages = page.chat
        .getSessionMessages(id)
        .filter(() => random() > 0.2)
        .toReversed()
      page.chat.replaceSessionMessages(id, messages)
      books.set(id, messages.map(textOf))
    },
    async (id) => {
      const copy = await page.chat.duplicateSession(id)
      books.set(copy as string, [...texts(id)])
    },
    async (id) => {
      await page.chat.loadSessionMessages(id)
      const session = structuredClone(page.store.getState().sessions.find((session) => session.id === id))
      page.chat.deleteSession(id)
      if (session && random() > 0.3) page.chat.restoreSession(session)
      else books.delete(id)
    },
    // Also while only the end of the conversation is in memory.
    (id) => {
      if (page.chat.getSessionMessages(id).at(-1)?.role === 'user') texts(id).pop()
      page.chat.removeLastUserMessage(id)
    },
    (id) => {
      if (random() > 0.3) return
      page.chat.clearSessionMessages(id)
      books.set(id, [])
    },
    // Not awaited: the next actions happen while the answer is on its way.
    () => running.push(page.chat.loadFromDb()),
    (id) => running.push(page.chat.loadSessionMessages(id, true)),
    (id) => page.chat.setActiveSession(id),
    async () => {
      await Promise.all(running)
      await reload()
    },
  ]
  const add = (id: string, role: 'user' | 'assistant') => {
    const added = message(role, `text ${count}`)
    page.chat.addMessage(id, added)
    texts(id).push(textOf(added))
  }

  page.chat.clearAllSessions()
  for (let step = 0; step < 300; step++) {
    if (books.size < 3) books.set(page.chat.createSession('chat'), [])
    await pick(actions)(pick([...books.keys()]))
  }
  await Promise.all(running)

  const inMemory = page.store.getState().sessions
  await reload()
  const stored = page.store.getState().sessions
  const ids = [...books.keys()].sort()
  expect(inMemory.map(({ id }) => id).sort()).toEqual(ids)
  expect(stored.map(({ id }) => id).sort()).toEqual(ids)
  for (const { id, messages, messageCount } of inMemory) {
    const rows = await page.ipcClient.invoke('DbService.listMessages', id)
    expect(rows.map(({ content }) => JSON.parse(content))).toEqual(texts(id))
    expect(rows.map(({ sort_order }) => sort_order)).toEqual([...rows.keys()])
    expect(messageCount).toBe(rows.length)
    expect(messages.map(textOf)).toEqual(texts(id).slice(rows.length - messages.length))
  }
})

/** The same numbers for the same seed, so that a failure can be repeated. */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}
