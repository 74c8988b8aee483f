/**
 * Lets the user and the agents act for a while in a random order, and compares memory and database with what the test itself
 * has noted.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { openReloadablePage, type ReloadablePage } from '#tests/support/reloadable-page.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ContentBlock, ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import type { useChatStore } from '../chat-store.ts'
import { appendText, appendToolUse, setToolUseInput } from './content.ts'

/**
 * The application lives as long as the whole file, while `page` and `store` are replaced at each
 * reload. Whoever keeps an old `store` talks to a page that has ended.
 */
let app: Application
let page: ReloadablePage
let store: typeof useChatStore

beforeAll(async () => {
  app = await startApplicationForPage()
  await openPage()
})
afterAll(async () => {
  await page.end()
  await app.close()
})

/**
 * The store is imported only after the page is open; the import at the top brings in nothing but
 * its type.
 */
async function openPage() {
  page = await openReloadablePage()
  store = (await import('../chat-store.ts')).useChatStore
  await store.getState().loadFromDb()
}

test.each([1, 2, 3, 4])('memory and database agree after any actions (%i)', async (seed) => {
  const random = createRandom(seed)
  const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)] as Item
  const chat = () => store.getState()
  /** What the messages of every session should hold. */
  const books = new Map<string, UnifiedMessage['content'][]>()
  // Hands out the noted array itself, so that `push`, `pop` and `splice` on it change the books.
  // For an unknown id, such changes are lost.
  const contentsOf = (id: string) => books.get(id) ?? []
  /** Requests that are not awaited, so that the next actions happen while the answers are on their way. */
  const underWay: Promise<unknown>[] = []
  let count = 0

  const add = (id: string) => {
    count++
    const message = { id: `${seed}-${count}`, content: `text ${count}`, createdAt: count }
    chat().addMessage(id, { ...message, role: pick(['user', 'assistant']) })
    contentsOf(id).push(message.content)
  }

  /** False when the connection broke meanwhile. */
  const load = async (id: string) => {
    await chat().loadSessionMessages(id)
    return chat().getSessionMessages(id).length === contentsOf(id).length
  }

  /** The message soon becomes so long that only its end is sent. */
  function callTool(id: string) {
    const last = chat().getSessionMessages(id).at(-1)
    if (!last) return
    const call: ToolUseBlock = { type: 'tool_use', id: `${count++}`, name: 'Write', input: {} }
    // Up to 1999 repeats, which is 5997 characters of three UTF-8 bytes each, so that lengths in
    // characters and in bytes differ.
    const input = { text: '两个字'.repeat(Math.floor(random() * 2000)) }
    chat().growMessage(id, last.id, (message) => appendToolUse(message, call))
    chat().growMessage(id, last.id, (message) => setToolUseInput(message, call.id, input))
    // Not noted in the books, since only contents are compared.
    if (random() > 0.5) chat().updateMessage(id, last.id, { usage: { inputTokens: count, outputTokens: 1 } })
    const before = contentsOf(id).pop() ?? ''
    const blocks: ContentBlock[] = typeof before === 'string' ? [{ type: 'text', text: before }] : before
    contentsOf(id).push([...blocks, { ...call, input }])
  }

  // Each action must change the books just as it should change the store. Names that share a
  // function make it likelier to be picked.
  const actions: Record<string, (id: string) => unknown> = {
    add,
    addAnother: add,
    addOneMore: add,
    grow(id) {
      const last = chat().getSessionMessages(id).at(-1)
      if (!last) return
      chat().growMessage(id, last.id, (message) => appendText(message, '+'))
      contentsOf(id).push(withText(contentsOf(id).pop() ?? '', '+'))
    },
    callTool,
    callAnother: callTool,
    async cut(id) {
      if (!(await load(id))) return
      // For three messages, the index runs from -2 to 4, so cuts before the start and past the end
      // happen too.
      const index = Math.floor(random() * (contentsOf(id).length + 4)) - 2
      chat().truncateMessagesFrom(id, index)
      // A negative index must be skipped here, because `splice(-1)` would take away the last
      // message.
      if (index >= 0) contentsOf(id).splice(index)
    },
    // Unlike a cut, removing the last question may happen while only the end of the conversation is in memory.
    removeQuestion(id) {
      const messages = chat().getSessionMessages(id)
      if (messages.at(-1)?.role !== 'user') return
      contentsOf(id).pop()
      // The index counts the messages in memory, which can be fewer than those in the books.
      chat().truncateMessagesFrom(id, messages.length - 1)
    },
    async replace(id) {
      if (!(await load(id))) return
      const kept = chat()
        .getSessionMessages(id)
        .filter(() => random() > 0.2)
      const messages = kept.toReversed().map((message) => ({
        ...message,
        content: typeof message.content === 'string' ? `${message.content}!` : message.content.slice(1),
      }))
      chat().replaceSessionMessages(id, messages)
      books.set(
        id,
        messages.map(({ content }) => content),
      )
    },
    clear(id) {
      if (random() > 0.3) return
      chat().clearSessionMessages(id)
      books.set(id, [])
    },
    async copy(id) {
      // The list is copied, but its contents are shared. That works because `callTool` and
      // `withText` build new contents and leave the old ones unchanged.
      const copy = books.size > 4 ? null : await chat().duplicateSession(id)
      if (copy) books.set(copy, [...contentsOf(id)])
    },
    async deleteAndUndo(id) {
      // Restoring stores exactly the messages it is given, so all of them must be in memory before
      // the session is cloned.
      if (!(await load(id))) return
      const session = structuredClone(chat().sessions.find((session) => session.id === id))
      chat().deleteSession(id)
      if (session) chat().restoreSession(session)
    },
    delete(id) {
      chat().deleteSession(id)
      books.delete(id)
    },
    show: (id) => chat().setActiveSession(id),
    // `push` answers a number, so the `await` in the loop does not wait for the request.
    load: (id) => underWay.push(chat().loadSessionMessages(id, true)),
    disconnect: () => random() < 0.3 && page.disconnect(),
    loadAll: () => underWay.push(chat().loadFromDb()),
  }

  // The seeds share one application, so the sessions of the previous seed have to go first.
  chat().clearAllSessions()
  for (let round = 0; round < 10; round++) {
    for (let step = 0; step < 40; step++) {
      // Runs before each pick, so there is at least one id to choose from, even after the last
      // session was deleted.
      if (books.size < 3) books.set(chat().createSession('chat'), [])
      await pick(Object.values(actions))(pick([...books.keys()]))
    }
    // Empties the list for the next round while waiting for what was in it.
    await Promise.all(underWay.splice(0))
    await vi.waitFor(() => page.ipcClient.invoke('AppInfo.ping'), SOON)

    // Taken before the reload: below, `sessions` is what the old page knew, and `chat()` answers
    // for the new one.
    const { sessions } = chat()
    page.dispatch('pagehide')
    await page.end()
    await openPage()
    expect(idsOf(sessions)).toEqual([...books.keys()].sort())
    expect(idsOf(chat().sessions)).toEqual(idsOf(sessions))
    for (const { id, messages, messageCount } of sessions) {
      const rows = await page.ipcClient.invoke('DbService.listMessages', id)
      expect(rows.map(({ content }) => JSON.parse(content))).toEqual(contentsOf(id))
      expect(rows.map(({ sort_order }) => sort_order)).toEqual([...rows.keys()])
      expect(messageCount).toBe(rows.length)
      // Memory may hold only the end of a conversation: with 4 of 10 messages loaded, they are
      // compared with the noted ones from index 6.
      expect(messages.map(({ content }) => content)).toEqual(
        contentsOf(id).slice(rows.length - messages.length),
      )
    }
  }
})

const idsOf = (sessions: { id: string }[]) => sessions.map(({ id }) => id).sort()

/**
 * Works out separately what `appendText` should yield. Text after a tool call begins a new block.
 */
function withText(content: UnifiedMessage['content'], text: string): UnifiedMessage['content'] {
  if (typeof content === 'string') return content + text
  const last = content.at(-1)
  if (last?.type !== 'text') return [...content, { type: 'text', text }]
  return [...content.slice(0, -1), { type: 'text', text: last.text + text }]
}

/** The same numbers for the same seed, so that a failure can be repeated. */
function createRandom(seed: number): () => number {
  // The seed must not be 0, which would stay 0 forever. Seed 1 gives 48271, then 182605794, so
  // about 0.00002 and 0.085. The products stay far below 2^53 and are therefore exact, and the
  // result is never 0 or 1, which keeps the index in `pick` within its list.
  let state = seed
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}
