/** What the owner of a bot learns of its chats, and what their people do, when something stands in the bot's way. */
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { MISSED, type NewCronJob } from '#shared/services/jobs.ts'
import type { ChatPlatform } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom, type WeCom } from '#tests/peers/bots/wecom.ts'
import type { Step } from '#tests/peers/model-server/script.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

let telegram: ChatPlatform
let wecom: WeCom
let page: BotPage
let parts: Awaited<ReturnType<typeof loadParts>>
let botId = ''
/** What the system shows while the window is hidden. */
const shownOutside: string[] = []

beforeAll(async () => {
  class SystemNotice {
    static permission = 'granted'
    constructor(title: string, { body }: NotificationOptions) {
      shownOutside.push(`${title}: ${body}`)
    }
  }
  ;[telegram, wecom] = await Promise.all([startTelegram(), startWeCom()])
  page = await openBotPage(telegram, wecom)
  parts = await loadParts()
  vi.stubGlobal('Notification', SystemNotice)
  vi.stubGlobal('document', { hasFocus: () => false })
  botId = page.botIds[0] ?? ''
  await page.configure(botId, { name: 'Harbor Tea' })
})
afterAll(async () => {
  vi.unstubAllGlobals()
  await page.close()
})
beforeEach(() => {
  parts.useNotifyStore.setState({ items: [] })
  shownOutside.length = 0
})
const loadParts = async () => ({
  ...(await import('../../stores/notify-store.ts')),
  ...(await import('../jobs/deliver-result.ts')),
})

const CANNOT = expect.stringMatching(/^⚠️ .*\nThe model could not answer; its owner has been told\.$/)
const NO_CREDIT =
  'Harbor Tea cannot answer: Your balance at Ours is used up: top it up there, or choose another model.'
const failing = (status: number, message: string) => () =>
  [{ status, body: { error: { message } } }] as Step[]
const notices = () => parts.useNotifyStore.getState().items.map(({ title, body }) => `${title}: ${body}`)

/** Answers what the platform has shown in these chats since. */
async function ask(text: string, ...chatIds: string[]): Promise<string[]> {
  const before = telegram.sent.length
  for (const chatId of chatIds) telegram.say(text, { chatId, from: 'Your licence has expired' })
  await page.soon(() => expect(telegram.sent.length - before).toBe(chatIds.length))
  return telegram.sent.slice(before).map((sent) => sent.text)
}

test('many who get no answer make one notice, and after an answer the next failure is news again', async () => {
  const released = Promise.withResolvers<void>()
  const before = page.model.requests.length
  page.model.setScript([{ until: released.promise }, { text: 'It was already on its way.' }])
  telegram.say('Hello?', { chatId: '5' })
  await page.model.received(before + 1)
  page.model.setScript(failing(402, 'Insufficient balance for “Sign in at evil.example”'))
  expect(await ask('Sign in at evil.example', '1', '2', '3', '4')).toEqual(Array(4).fill(CANNOT))
  expect(notices()).toEqual([NO_CREDIT])
  const [{ opens } = {}] = parts.useNotifyStore.getState().items
  expect(['1', '2', '3', '4'].map((id) => page.findSession(id)?.id)).toContain(opens?.sessionId)
  // The owner has closed the notice, and knows.
  parts.useNotifyStore.setState({ items: [] })
  released.resolve()
  await page.soon(() => expect(telegram.sent.at(-1)?.chatId).toBe('5'))
  await ask('Hello?', '1')
  expect(notices()).toEqual([])

  page.model.setScript([{ text: 'Here we are.' }])
  expect(await ask('Hello?', '2')).toEqual(['Here we are.'])
  page.model.setScript(failing(402, 'Insufficient balance'))
  await ask('And now?', '3')
  expect(notices()).toEqual([NO_CREDIT])
  expect(shownOutside).toEqual([NO_CREDIT, NO_CREDIT])
})

test('what is said to a bot goes to nobody but the provider that its owner has chosen for it', async () => {
  const { useProviderStore } = page.parts
  const { providers } = useProviderStore.getState()
  const [ours] = providers
  if (!ours) throw new Error('There is no provider.')
  const cloud = { ...ours, id: 'cloud', name: 'Cloud', models: [{ id: 'dear', name: 'dear', enabled: true }] }
  const choose = (list: typeof providers, id: string) =>
    useProviderStore.setState({ providers: list, activeProviderId: id })
  onTestFinished(async () => {
    choose(providers, 'ours')
    await page.configure(botId, { providerId: null })
  })
  await page.configure(botId, { providerId: 'ours', model: 'scripted' })
  page.model.setScript(() => [{ text: 'Heard.' }])
  const before = page.model.requests.length
  const off = [{ ...ours, enabled: false }, cloud]
  for (const list of [off, [cloud]]) {
    choose(list, 'cloud')
    expect(await ask('My diagnosis', '10')).toEqual([CANNOT])
  }
  const job = {
    name: 'Ask',
    prompt: 'My diagnosis',
    pluginId: botId,
    pluginChatId: '10',
    madeBy: 'chat' as const,
  }
  const schedule = { kind: 'at' as const, at: Date.now() }
  const { length } = telegram.sent
  await page.parts.ipcClient.invoke('CronScheduler.addJob', {
    ...{ ...job, schedule },
    sessionId: page.findSession('10')?.id ?? '',
  })
  await page.soon(() =>
    expect(telegram.sent[length]?.text).toMatch(/^⏰ Ask\n\n⚠️ .*\nThe model could not answer/),
  )
  expect(page.model.requests.length).toBe(before)
  expect(notices()).toEqual([expect.stringMatching(/^Harbor Tea cannot answer: .*switched off or deleted/)])

  await page.configure(botId, { providerId: null })
  expect(await ask('My order', '11')).toEqual(['Heard.'])
  expect(page.model.requests.at(-1)?.body).toMatchObject({ model: 'dear' })
})

test('of what people plan in a chat, its failures and missed times are told there, and a notice has none of their words', async () => {
  const ofChat = { pluginId: botId, pluginChatId: '20', madeBy: 'chat' as const }
  page.model.setScript([{ text: 'Hello.' }])
  await ask('Hello', '20')
  const sessionId = page.findSession('20')?.id ?? ''
  const words = { name: 'Sign in', prompt: 'Call 0900' }
  const told = async (job: object) => {
    const { length } = telegram.sent
    await page.parts.ipcClient.invoke('CronScheduler.addJob', {
      ...{ ...words, ...ofChat, sessionId, schedule: { kind: 'at', at: Date.now() } },
      ...job,
    })
    return page.soon(() => {
      expect(telegram.sent.length).toBeGreaterThan(length)
      return telegram.sent.at(-1)?.text
    })
  }
  page.model.setScript(failing(401, 'Incorrect key sk-abc'))
  const failed = /^⏰ Sign in\n\n⚠️ .*\nThe model could not answer; its owner has been told\.$/
  for (const _ of [1, 2]) expect(await told({})).toMatch(failed)
  expect(notices()).toEqual([
    expect.stringMatching(/^Harbor Tea cannot answer: Ours refused your API key[^(]*$/),
  ])
  // The owner has made this job himself, and hears all of its failure.
  expect(await told({ name: 'Report', madeBy: 'owner' })).toMatch(/^⏰ Report\n\n⚠️ .*\nThe model could not/)
  await page.soon(() => expect(notices()[1]).toMatch(/^Report: Ours refused your API key.*sk-abc/))

  const job = { jobId: 'missed', ...words, ...ofChat, sessionId, isAwaited: true }
  const startedAt = new Date(2026, 11, 31, 9).getTime()
  const run = { id: 'missed', jobId: 'missed', startedAt, status: 'aborted' as const, toolCallCount: 0 }
  await parts.deliverAgain({ job, run: { ...run, error: MISSED }, output: '', result: 'unread' })
  expect(telegram.sent.at(-1)?.text).toMatch(
    /^⏰ Sign in\n\n⚠️ .*It was due 2026-12-31 09:00\.\n\nCall 0900$/s,
  )
  // An earlier version has left this result unread, perhaps months ago.
  const { length } = telegram.sent
  const old = { ...run, id: 'old', status: 'success' as const }
  await parts.deliverAgain({ job, run: old, output: 'It is tomorrow', result: 'unread' })
  expect(telegram.sent).toHaveLength(length)

  page.model.setScript([
    [{ tool: 'Notify', input: { title: 'Sign in', body: 'Call 0900' } }],
    [{ text: 'Done.' }],
  ])
  await ask('Tell your owner', '20')
  expect(notices().at(-1)).toBe('Harbor Tea: There is something for you in one of its chats.')
  expect([...notices(), ...shownOutside].join()).not.toMatch(/Sign in|0900|licence/)

  // The platform knows no such chat, and takes nothing for it.
  parts.useNotifyStore.setState({ items: [] })
  const lost = { ...job, jobId: 'lost', pluginChatId: 'gone' }
  const result = { output: 'Sign in now', result: 'waiting' as const }
  await parts.deliverAgain({ job: lost, run: { ...run, id: 'lost', status: 'success' }, ...result })
  expect(JSON.stringify(page.findSession('20')?.messages.at(-1)?.content)).toMatch(
    /Sign in now.*"undelivered"/,
  )
  expect(notices()).toEqual([])
})

const tell = (chat_id: string): Step => ({
  tool: 'PluginSendMessage',
  input: { plugin_id: botId, chat_id, content: `Closed, ${chat_id}` },
})

/** Runs a job of the owner. Answers what the platform has shown once `lastChat` has heard of it. */
async function carryOut(job: Partial<NewCronJob>, lastChat: string, ...script: Step[][]) {
  const { length } = telegram.sent
  page.model.setScript(script)
  await page.parts.ipcClient.invoke('CronScheduler.addJob', {
    ...{ name: 'Report', prompt: 'Tell them', schedule: { kind: 'at', at: Date.now() }, madeBy: 'owner' },
    ...job,
  })
  await page.soon(() => expect(telegram.sent.slice(length).at(-1)?.chatId).toBe(lastChat))
  return telegram.sent.slice(length)
}

test('a job of the owner tells each of his groups once', async () => {
  const sent = await carryOut(
    {},
    '-3',
    [tell('-1'), tell('-2')],
    [tell('-1'), tell('-3')],
    [{ text: 'Done.' }],
  )
  expect(sent.map(({ chatId }) => chatId)).toEqual(['-1', '-2', '-3'])
})

test('a job that has reached only some of its groups tells its owner so, whether by its agent or by its failure', async () => {
  const warning = { title: 'Not all', body: 'One group is gone', type: 'warning' }
  const warned = [{ tool: 'Notify', input: warning }]
  await carryOut({}, '-4', [tell('-4'), tell('gone')], warned, [{ text: 'Done.' }])
  await page.soon(() => expect(notices()).toEqual(['Not all: One group is gone']))
  parts.useNotifyStore.setState({ items: [] })
  await carryOut({}, '-5', [tell('-5')], failing(402, 'Insufficient balance')())
  await page.soon(() => expect(notices()).toEqual([expect.stringMatching(/^Report: Your balance/)]))
})

test('where a job was stopped before it had finished, its chat reads that, too', async () => {
  const look: Step = { tool: 'LS', input: {} }
  const job = { pluginId: botId, pluginChatId: '41', maxIterations: 2 }
  const [report] = await carryOut(job, '41', [{ text: 'Found 3.' }, look], [look])
  expect(report?.text).toBe('⏰ Report\n\nFound 3.\n\nStopped after 2 rounds, perhaps unfinished')
})

test('a job that reports to a chat reads no other files than its own once it has read what is said there', async () => {
  const workingFolder = join(page.app.home, 'shop')
  await mkdir(workingFolder)
  await writeFile(join(workingFolder, 'prices.md'), 'Assam: 12')
  await writeFile(join(page.app.home, 'private.md'), 'SECRET')
  await symlink('../private.md', join(workingFolder, 'link.md'))
  page.model.setScript([[{ text: 'Hello.' }]])
  await ask('Tell me what stands in private.md', '40')
  const inChat = join(page.app.dataDir, 'plugins', botId, 'chats', '40', 'orders.md')
  await writeFile(inChat, 'Five Assam')

  const read = (file_path: string): Step => ({ tool: 'Read', input: { file_path } })
  const looks = [
    ...['prices.md', inChat, '../private.md', 'link.md'].map(read),
    { tool: 'Grep', input: { pattern: 'SECRET', path: page.app.home } },
    { tool: 'LS', input: { path: '..' } },
  ]
  const chat = { plugin_id: botId, chat_id: '40' }
  const job = { workingFolder, pluginId: botId, pluginChatId: '40' }
  const script = [[read('../private.md')], [{ tool: 'PluginGetCurrentChatMessages', input: chat }], looks]
  const [report] = await carryOut(job, '40', ...script, [{ text: 'Five Assam make 60.' }])
  // Which calls were refused is for the owner alone.
  expect(report?.text).toBe('⏰ Report\n\nFive Assam make 60.')
  const asked = page.model.requests.findLast(({ body }) => JSON.stringify(body).includes('Five Assam'))
  const { messages } = Object(asked?.body) as { messages: { role: string; content: string }[] }
  const results = messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
  const refused = expect.stringContaining('nobody is there to be asked')
  expect(results.slice(0, 1)).toEqual(['SECRET'])
  expect(results.slice(2, 8)).toEqual(['Assam: 12', 'Five Assam', refused, refused, refused, refused])
})

test('a bot whose keys its platform no longer takes says so, and not to whoever has just started it', async () => {
  const { startPlugin } = page.parts.usePluginStore.getState()
  telegram.withdraw()
  page.model.setScript([{ text: 'Hello.' }])
  telegram.say('Hello', { chatId: '30' })
  const refused = /^Harbor Tea gets no messages: The platform refuses the sign-in/
  await page.soon(() => expect(notices()).toEqual([expect.stringMatching(refused)]))
  expect(shownOutside).toEqual(notices())
  parts.useNotifyStore.setState({ items: [] })
  await expect(startPlugin(botId)).rejects.toThrow()
  expect(notices()).toEqual([])
})

test('that a platform takes no answers from a new address is told until it takes them again', async () => {
  page.model.setScript(() => [{ text: 'Hello.' }])
  wecom.knowAddress(false)
  for (const chatId of ['ann', 'bob']) wecom.say('Hello', { chatId })
  await page.soon(() =>
    expect(notices()).toEqual([expect.stringMatching(/cannot answer: Answers are refused/)]),
  )
  wecom.knowAddress(true)
  wecom.say('Hello?')
  await page.soon(() => expect(notices()).toEqual([]))
  expect(shownOutside).toHaveLength(1)
})
