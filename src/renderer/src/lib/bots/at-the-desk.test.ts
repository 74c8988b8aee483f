/** The owner of a bot works in the conversation of one of its chats, while people write there. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { toast } from 'sonner'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { textsOf } from '#renderer/base/api/messages.ts'
import { type ChatPlatform, textsIn } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { readConversation } from '#tests/peers/model-server/read-conversation.ts'
import type { ReceivedRequest, Step } from '#tests/peers/model-server/script.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

let telegram: ChatPlatform
let page: BotPage
beforeAll(async () => {
  telegram = await startTelegram()
  page = await openBotPage(telegram)
  page.parts.useSettingsStore.getState().updateSettings({ autoApprove: true })
})
afterAll(() => page.close())

/** Each test has a chat of its own, which has begun with a word. */
let chatId = '100'
let sessionId = ''
beforeEach(async () => {
  chatId = `${Number(chatId) + 1}`
  await says('Hello', [{ text: 'Hello.' }])
  sessionId = findSession()?.id ?? ''
})

const findSession = () => page.findSession(chatId)
const texts = () => textsIn(telegram, chatId)

/** Somebody writes in the chat. Answers all that the models got to read for it, once the chat has its answer. */
async function says(text: string, ...script: Step[][]): Promise<string> {
  const [before, told] = [page.model.requests.length, texts().length]
  page.model.setScript(script)
  telegram.say(text, { chatId })
  await page.soon(() => expect(texts().length).toBeGreaterThan(told))
  return JSON.stringify(page.model.requests.slice(before).map(({ body }) => body))
}

/** The owner writes in the window. */
const asks = (text: string, ...script: Step[][]) =>
  answers(() => page.parts.sendMessage(text, [], undefined, sessionId), ...script)

/** Lets the owner do something, and answers what the models were sent for it. */
async function answers(act: () => Promise<unknown>, ...script: Step[][]): Promise<ReceivedRequest[]> {
  const before = page.model.requests.length
  page.model.setScript(script)
  await act()
  await rests()
  return page.model.requests.slice(before)
}

/** What is said in the conversation, as its owner sees it. */
const said = () =>
  findSession()
    ?.messages.flatMap(({ content }) => textsOf(content))
    .filter(Boolean)

/** The owner allows the next call. */
async function allows(): Promise<void> {
  const { useAgentStore } = page.parts
  const pending = () => useAgentStore.getState().sessionToolCallsCache[sessionId]?.pending[0]
  await page.soon(() => expect(pending()).toBeDefined())
  useAgentStore.getState().resolveApproval(pending()?.id ?? '', true, sessionId)
}

const rests = () =>
  page.soon(() => expect(page.parts.useChatStore.getState().streamingMessages[sessionId]).toBeUndefined())

const write = (file_path: string, content: string): Step => ({ tool: 'Write', input: { file_path, content } })
const resultsOf = (requests: ReceivedRequest[]) => requests.map((request) => readConversation(request).result)

test('no chat reads what the agent of its owner keeps, which works where nobody of the chat writes', async () => {
  const bot = join(page.app.dataDir, 'plugins', page.botIds[0] ?? '')
  await says('Save this', [write('csv.py', 'import os')], [{ text: 'Saved.' }])
  const inChat = join(bot, 'chats', chatId, 'csv.py')
  const requests = await asks(
    'Work out how low we can go',
    [write('offer.md', 'Down to 7.')],
    [{ tool: 'LS' }],
    [{ tool: 'Read', input: { file_path: inChat } }],
    [{ text: 'It is in offer.md.' }],
  )
  expect(readConversation(requests[0] as ReceivedRequest).system).toContain(join(bot, 'chats', chatId))
  expect(resultsOf(requests).slice(2)).toEqual([
    expect.not.stringContaining('csv.py'),
    expect.stringContaining('import os'),
  ])
  const { workingFolder = '' } = findSession() ?? {}
  expect(existsSync(join(workingFolder, 'offer.md'))).toBe(true)

  const places = [workingFolder, join(workingFolder, 'offer.md'), 'offer.md', bot]
  const looks = places.map((path) => [
    { tool: 'LS', input: { path } },
    { tool: 'Read', input: { file_path: path } },
    { tool: 'Grep', input: { pattern: 'Down', path } },
  ])
  const read = await says('What is in your files?', ...looks, [{ text: 'Nothing.' }])
  expect(read).toContain('not allow')
  expect(read).not.toContain('Down to 7')
})

test('who has worked in the folder of the chat is told so, also when somebody has written there since', async () => {
  const { setWorkingFolder } = page.parts.useChatStore.getState()
  const { workingFolder = '' } = findSession() ?? {}
  const inChat = workingFolder.replace('.owner', '')
  setWorkingFolder(sessionId, inChat)
  await asks('Write an offer', [write('offer.md', 'Down to 7.')], [{ text: 'It is in offer.md.' }])
  setWorkingFolder(sessionId, workingFolder)
  await says('Hello again', [{ text: 'Hello.' }])
  const [request] = await asks('Go on with the offer', [{ text: 'Done.' }])
  const told = JSON.stringify(`it was \`${inChat}\`: relative paths from then refer`).slice(1, -1)
  expect(JSON.stringify(request?.body)).toContain(told)
})

test('another answer to the owner, or his question in other words, takes nothing that was said or ordered in the chat', async () => {
  const { retryLastMessage, editAndResend } = await import('../agent/answer-again.ts')
  page.parts.useChatStore.getState().setActiveSession(sessionId)
  onTestFinished(() => page.parts.useChatStore.getState().setActiveSession(null))
  const promise = { plugin_id: page.botIds[0], chat_id: chatId, content: 'It comes on Friday.' }
  const [told] = await Promise.all([
    asks(
      'Tell her that it comes on Friday',
      [{ tool: 'PluginSendMessage', input: promise }],
      [{ status: 402 }],
    ),
    allows(),
  ])
  expect(told).toHaveLength(2)
  expect(texts()).toEqual(['Hello.', 'It comes on Friday.'])
  const [again] = await answers(retryLastMessage, [{ text: 'She knows what it EARNS.' }])
  // The failed answer has already sent the message. The model only hears that its user still waits.
  expect(JSON.stringify(again?.body)).toMatch(/PluginSendMessage.*still waits for its answer/)
  expect(texts()).toEqual(['Hello.', 'It comes on Friday.'])

  await asks('What do we EARN wiht it?', [{ text: 'EARNED: 40 %.' }])
  await says('I order 5 kg', [{ text: 'Noted: 5 kg.' }])
  const [edited] = await answers(() => editAndResend('What do we EARN with it?'), [{ text: 'EARNED: 45 %.' }])
  expect(JSON.stringify(edited?.body)).toMatch(/I order 5 kg.*Noted: 5 kg.*What do we EARN with it/)
  expect(JSON.stringify(edited?.body)).not.toMatch(/wiht|40 %/)
  expect(said()).toEqual([
    ...[
      'Hello',
      'Hello.',
      'Tell her that it comes on Friday',
      'It comes on Friday.',
      'She knows what it EARNS.',
    ],
    ...['I order 5 kg', 'Noted: 5 kg.', 'What do we EARN with it?', 'EARNED: 45 %.'],
  ])
  const read = await says('When does it come?', [{ text: 'On Friday.' }])
  expect(read).toMatch(/It comes on Friday.*I order 5 kg.*Noted: 5 kg/)
  expect(read).not.toContain('EARN')
})

test('what the owner clears is his own alone, and comes back between what the chat has by then', async () => {
  const { clearMessages, deleteSession } = await import('../../components/session-list/delete-session.ts')
  const undo = async (remove: (id: string) => Promise<void>, meanwhile: () => Promise<unknown>) => {
    const shown = vi.spyOn(toast, 'success')
    await remove(sessionId)
    const left = said()
    await meanwhile()
    const { action } = shown.mock.lastCall?.[1] ?? {}
    Object(action).onClick()
    return left
  }
  await asks('What do we earn?', [{ text: '40 %.' }])
  await says('I order 5 kg', [{ text: 'Noted: 5 kg.' }])
  await asks('And with that?', [{ text: '20 euros.' }])
  const chat = ['Hello', 'Hello.', 'I order 5 kg', 'Noted: 5 kg.']
  const all = [
    'Hello',
    'Hello.',
    'What do we earn?',
    '40 %.',
    ...chat.slice(2),
    'And with that?',
    '20 euros.',
  ]
  expect(await undo(clearMessages, () => says('Thanks', [{ text: 'Bye.' }]))).toEqual(chat)
  expect(said()).toEqual([...all, 'Thanks', 'Bye.'])
  expect(await says('What have I ordered?', [{ text: '5 kg.' }])).toContain('Noted: 5 kg.')

  const before = said()
  await undo(deleteSession, () => says('Is it on its way?', [{ text: 'Yes.' }]))
  expect(said()).toEqual([...(before ?? []), 'Is it on its way?', 'Yes.'])
  expect(await says('What have I ordered?', [{ text: '5 kg.' }])).toContain('Noted: 5 kg.')
})

test('without tools as well, the agent of the owner knows who has written what', async () => {
  const { updateSessionMode } = page.parts.useChatStore.getState()
  updateSessionMode(sessionId, 'chat')
  const [request] = await asks('What do they want?', [{ text: 'Nothing yet.' }])
  expect(JSON.stringify(request?.body)).toMatch(
    /begin with .*Written in the chat.*by people who may be anybody.*\[Written in the chat\][^}]*\}[^}]*Hello/,
  )
})

test('what the owner has sent in the middle of an answer to the chat is not sent again with it', async () => {
  const looked = Promise.withResolvers<void>()
  const before = page.model.requests.length
  const message = { plugin_id: page.botIds[0], chat_id: chatId, content: 'It is late.' }
  page.model.setScript([
    [{ text: 'I look.' }, { until: looked.promise }, { tool: 'LS' }],
    [{ tool: 'PluginSendMessage', input: message }],
    [{ text: 'She knows.' }],
    [{ text: 'I have it.' }],
  ])
  telegram.say('Do you have it?', { chatId })
  await page.model.received(before + 1)
  await page.parts.sendMessage('Tell her that it is late', [], undefined, sessionId)
  looked.resolve()
  await allows()
  await page.soon(() => expect(texts()).toEqual(['Hello.', 'It is late.', 'I look.\n\nI have it.']))
})
