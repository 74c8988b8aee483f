/*
 * Tests how a conversation gets its title and icon, from the reading of a model's answer to the
 * moment at which the model is asked. A model server plays the provider: a test scripts its
 * replies, calls the title functions, and looks at the requests received or the title in the chat
 * store. The tests share one page, the provider store and `answering`, and their order matters:
 * the one that moves the provider to another address leaves it there, and a later one removes the
 * provider.
 */
import { iconNames } from 'lucide-react/dynamic'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startModelServer } from '#tests/peers/model-server/model-server.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { appendText } from '../../stores/chat/content.ts'
import { SESSION_ICONS } from './session-icons.ts'

let page: ModelPage
let titles: typeof import('./session-title.ts')
let chat: typeof import('../../stores/chat-store.ts').useChatStore

beforeAll(async () => {
  page = await openModelPage()
  titles = await import('./session-title.ts')
  chat = (await import('../../stores/chat-store.ts')).useChatStore
  const { useProviderStore } = await import('../../stores/provider-store.ts')
  await beginPage()
  const connection = { type: 'openai-chat' as const, apiKey: 'key', baseUrl: `${page.model.address}/v1` }
  const thinkingConfig = { bodyParams: {}, disabledBodyParams: { thinking: { type: 'disabled' } } }
  const models = [{ id: 'small', name: 'Small', enabled: true, thinkingConfig }]
  const provider = { id: 'ours', name: 'Ours', enabled: true, createdAt: 0, models }
  // The answer comes from `large` while `small` is the fast model, so a request for `small` shows
  // that the name did not simply take the answering model.
  answering = { ...connection, providerId: 'ours', model: 'large' }
  useProviderStore.setState({
    providers: [{ ...provider, ...connection }],
    activeProviderId: 'ours',
    activeModelId: 'large',
    activeFastModelId: 'small',
  })
})
afterAll(() => page.close())
// Empties the array in place, so that indexes and counts of requests start at zero in each test.
beforeEach(() => void page.model.requests.splice(0))

const { signal } = new AbortController()
let answering: ProviderConfig
const wish = (message: string) => ({ message, answering, signal })

const WEEKLY = { title: 'Weekly sales report', icon: 'chart-bar' }

// An emoji takes two UTF-16 units: after 39 letters a cut at 40 would split it, so the title keeps
// 39. The search for an object runs from the first brace to the last, so the `{a}` would spoil it
// if the thoughts were still there. The object that breaks off has no closing brace, and its `{"`
// keeps it from becoming a title as plain text.
test.each([
  ['an object', JSON.stringify(WEEKLY), WEEKLY],
  ['an object in a fence', `\`\`\`json\n${JSON.stringify(WEEKLY)}\n\`\`\``, WEEKLY],
  ['thoughts and talk around it', `<think>{a}</THINK>Sure: ${JSON.stringify(WEEKLY)}`, WEEKLY],
  ['plain text', '"Quarterly budget review"', { title: 'Quarterly budget review', icon: 'message-square' }],
  ['no icon', '{"title":"Trip to Rome"}', { title: 'Trip to Rome', icon: 'message-square' }],
  ['45 characters', 'a'.repeat(45), { title: `${'a'.repeat(40)}...`, icon: 'message-square' }],
  [
    'an emoji at the limit',
    `${'a'.repeat(39)}😀b`,
    { title: `${'a'.repeat(39)}...`, icon: 'message-square' },
  ],
  ['an empty object', '{}', undefined],
  ['an object that breaks off', '{"title":"Weekly sa', undefined],
  ['thoughts that break off', '<think>The user wants', undefined],
])('%s as the answer of the model', async (_name, text, title) => {
  page.model.setScript([{ text }])
  expect(await titles.generateSessionTitle(wish('Numbers, please'))).toEqual(title)
})

test('the fast model gets the beginning of the message to name without thinking, and nothing when there is no text', async () => {
  page.model.setScript([{ text: 'Long' }])
  await titles.generateSessionTitle(wish('x'.repeat(600)))
  expect(page.model.requests[0]?.body).toMatchObject({
    model: 'small',
    temperature: 0.3,
    thinking: { type: 'disabled' },
    messages: [
      { role: 'system', content: expect.stringContaining('\nlaptop, monitor, smartphone') },
      { role: 'user', content: 'x'.repeat(500) },
    ],
  })
  // Blank text is turned away before a model is asked, so the count below stays at one.
  expect(await titles.generateSessionTitle(wish(' '))).toBeUndefined()
  expect(page.model.requests).toHaveLength(1)
})

test('a name that the user typed meanwhile stays', async () => {
  const { createSession, updateSessionTitle } = chat.getState()
  const sessionId = createSession('chat')
  const titleOf = () => chat.getState().sessions.find(({ id }) => id === sessionId)?.title
  // The failure is swallowed and leaves the title as it was, so the next call may try again.
  page.model.setScript([{ status: 500, body: 'broken' }])
  await titles.nameSession(sessionId, wish('Hello'))
  expect(titleOf()).toBe('New Conversation')

  page.model.setScript([{ text: 'Named' }])
  await titles.nameSession(sessionId, wish('Hello'))
  expect(titleOf()).toBe('Named')

  // Only a conversation with this title counts as unnamed; with `Named` the call below would ask
  // nothing.
  updateSessionTitle(sessionId, 'New Conversation')
  page.model.setScript([{ delay: 300 }, { text: 'Too late' }])
  const naming = titles.nameSession(sessionId, wish('Hello'))
  // The third request, after the failed and the successful one. Once it is in, the first check for
  // a name has passed, and only the check after the answer can save `Mine`.
  await vi.waitFor(() => expect(page.model.requests).toHaveLength(3), SOON)
  updateSessionTitle(sessionId, 'Mine')
  await naming
  expect(titleOf()).toBe('Mine')
})

test('who stops the answer stops the search for a name too', async () => {
  const stop = new AbortController()
  page.model.setScript([{ wait: 'forever' }])
  const naming = titles.nameSession(chat.getState().createSession('chat'), {
    ...wish('Hello'),
    signal: stop.signal,
  })
  const [request] = await page.model.received(1)
  stop.abort()
  await Promise.all([request?.hungUp, naming])
})

/**
 * Plays the part of a run: the conversation ends in an empty assistant message, which has the id
 * of its session, and tasks given to `whenEnded` run once the test calls `end`.
 */
function beginAnswer(earlier: UnifiedMessage[] = []) {
  const sessionId = chat.getState().createSession('chat')
  for (const message of earlier) chat.getState().addMessage(sessionId, message)
  chat.getState().addMessage(sessionId, { id: 'question', role: 'user', content: 'Hello', createdAt: 1 })
  chat.getState().addMessage(sessionId, { id: sessionId, role: 'assistant', content: '', createdAt: 1 })
  const ended = Promise.withResolvers<void>()
  const run = { sessionId, signal, whenEnded: (task: () => void) => void ended.promise.then(task) }
  titles.nameBesideAnswer(run, sessionId, answering)
  return { sessionId, end: ended.resolve }
}

test('on the own machine of the user the name waits for the answer, and gives way to the next one', async () => {
  page.model.setScript([{ wait: 'forever' }])
  const { sessionId, end } = beginAnswer()
  chat.getState().growMessage(sessionId, sessionId, (message) => appendText(message, 'Hi'))
  expect(page.model.requests).toEqual([])
  end()
  const [request] = await page.model.received(1)
  // Every call of `nameBesideAnswer` first aborts the naming in progress, even one for another
  // conversation.
  beginAnswer()
  await request?.hungUp
})

test('a conversation that begins with a picture is named after its first words', async () => {
  const source = { type: 'base64', mediaType: 'image/png', data: 'iVBORw0KGgo=' } as const
  const picture: UnifiedMessage = {
    id: 'picture',
    role: 'user',
    content: [{ type: 'image', source }],
    createdAt: 0,
  }
  page.model.setScript([{ text: 'Named' }])
  const { sessionId, end } = beginAnswer([picture])
  end()
  const titleOf = () => chat.getState().sessions.find(({ id }) => id === sessionId)?.title
  await vi.waitFor(() => expect(titleOf()).toBe('Named'), SOON)
  expect(page.model.requests[0]?.body).toMatchObject({ messages: [{}, { content: 'Hello' }] })
})

test('elsewhere it comes as soon as the answer has begun, or with its end', async () => {
  const { useProviderStore } = await import('../../stores/provider-store.ts')
  // This address also leads to this machine, but does not count as one on the user's own network.
  const baseUrl = `${page.model.address.replace('127.0.0.1', '[::ffff:127.0.0.1]')}/v1`
  useProviderStore.getState().updateProvider('ours', { baseUrl })
  // The address in `answering` decides whether the model is near, so changing the store alone
  // would not be enough.
  answering = { ...answering, baseUrl }
  // The first request, made when the answer begins, is refused; the second follows the end of the
  // answer and succeeds.
  page.model.setScript([[{ status: 429, body: 'One at a time' }], [{ text: 'Named' }]])
  const { sessionId, end } = beginAnswer()
  expect(page.model.requests).toEqual([])
  chat.getState().growMessage(sessionId, sessionId, (message) => appendText(message, 'Hi'))
  await page.model.received(1)
  end()
  const titleOf = () => chat.getState().sessions.find(({ id }) => id === sessionId)?.title
  await vi.waitFor(() => expect(titleOf()).toBe('Named'), SOON)
})

test('a first message goes to nobody but the service that answers it, wherever its user looks meanwhile', async () => {
  const { useProviderStore } = await import('../../stores/provider-store.ts')
  const far = await startModelServer()
  const { providers } = useProviderStore.getState()
  const [ours] = providers
  if (!ours) throw new Error('There is no provider.')
  useProviderStore.setState({ providers: [ours, { ...ours, id: 'far', baseUrl: `${far.address}/v1` }] })
  page.model.setScript([{ text: 'Named' }])
  const { sessionId, end } = beginAnswer()
  // `answering` was handed over before this choice, so the name still comes from `ours`.
  useProviderStore.getState().chooseModel('far')
  end()
  const titleOf = () => chat.getState().sessions.find(({ id }) => id === sessionId)?.title
  await vi.waitFor(() => expect(titleOf()).toBe('Named'), SOON)
  expect(far.requests).toEqual([])

  // No other provider takes the place of one that has gone.
  const other = beginAnswer()
  useProviderStore.getState().removeProvider('ours')
  other.end()
  // The attempt that `end` starts is awaited by nobody here; this one takes the same path and can
  // be awaited before the requests are counted.
  await titles.nameSession(other.sessionId, wish('Hello'))
  expect([...far.requests, ...page.model.requests.slice(1)]).toEqual([])
  await far.close()
})

test('every icon that a conversation can get can be drawn', () => {
  const known = new Set<string>(iconNames)
  expect(SESSION_ICONS.filter((name) => !known.has(name))).toEqual([])
  // Counts distinct names, so a name listed twice does not raise it.
  expect(new Set(SESSION_ICONS).size).toBe(188)
})
