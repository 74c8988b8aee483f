/*
 * Starts the application with bots whose platforms are imitated, and follows messages in both
 * directions. What `peer.say` or `peer.sendBroken` brings turns up in `tasks`, what goes out
 * through `send` or `app.invoke` turns up in `peer.sent`, and `states` gathers how a bot fares.
 * Much of this happens in its own time, so expectations about it stand within `soon`. Where a
 * message must not arrive, a later one is often awaited, since its arrival shows that the earlier
 * one had its chance.
 */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { WebSocketServer } from 'ws'
import type { NewMessage } from '#shared/stored-records.ts'
import { startDingTalk } from '#tests/peers/bots/dingtalk.ts'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { type ChatPlatform, network, textsIn } from '#tests/peers/bots/platform-server.ts'
import { GROWN_GROUP, startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom } from '#tests/peers/bots/wecom.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import type { Application, StartOptions } from '#tests/support/application.ts'
import { soon, startBots } from '#tests/support/bots.ts'
import { endProcess } from '#tests/support/end-process.ts'
import { type Keyring, startKeyring } from '#tests/support/keyring.ts'
import { listen } from '#tests/support/listen.ts'
import { ROBOT_TOPIC } from './dingtalk/robot-message.ts'

/**
 * A test that restarts the application puts the new one here, because `afterEach` closes no other.
 */
let app: Application
let keyring: Keyring | undefined
const peers: ChatPlatform[] = []
afterEach(async () => {
  await app.close()
  // `splice(0)` empties the list while it hands the platforms over, so the next test does not
  // close them once more.
  await Promise.all([keyring?.close(), ...peers.splice(0).map((peer) => peer.close())])
  keyring = undefined
})

/**
 * `[...Platforms]` lets TypeScript infer a tuple, which keeps how many platforms there are and
 * which kind stands where. A relay that a test starts beside them has to be pushed to `peers` by
 * the test itself.
 */
async function start<Platforms extends ChatPlatform[]>(platforms: [...Platforms], options?: StartOptions) {
  peers.push(...platforms)
  const started = await startBots(platforms, options)
  app = started.app
  return started.bots
}

test.each([
  ['Feishu', startFeishu],
  ['DingTalk', () => startDingTalk({ streams: true })],
])(
  '%s: an answer grows in one message, goes on in others, and tells when it was interrupted',
  async (_, open) => {
    const [{ id: pluginId, peer, tasks, send, states }] = await start([await open()])
    peer.say('Tell me all')
    await soon(() => expect(tasks).toHaveLength(1))
    const { chatId = '', messageId = '' } = tasks[0] ?? {}
    const chat = { pluginId, chatId }
    // Read afresh at each call: an update changes the text of a message that was already sent, so
    // the same entry shows other words later.
    const texts = () => peer.sent.map(({ text }) => text)

    expect(await app.invoke('PluginHost.startStream', { ...chat, messageId })).toEqual({
      ok: true,
      supportsStreaming: true,
    })
    expect(texts()).toEqual(['⏳ Thinking...'])
    // Each update brings the whole text so far, not what was added to it. So one may be passed
    // over without a loss.
    for (const content of ['I', 'I look', 'I look…']) {
      expect(await app.invoke('PluginHost.updateStream', { ...chat, content })).toEqual({ ok: true })
    }
    peer.beBusy()
    // The latest update shows, even when no other one follows for long.
    await soon(() => expect(texts()).toEqual(['I look…']))
    const picture = 'A ![map](https://example.com/map.png)'
    await app.invoke('PluginHost.updateStream', { ...chat, content: picture })
    // Feishu would refuse the picture, so it is a link.
    await soon(() => expect(texts()).toEqual([expect.stringContaining('[map](https://example.com/map.png)')]))
    // About 45,400 characters, but 51,400 bytes in UTF-8, because each of the two Chinese
    // characters in a line takes three. The quotes grow too once they are escaped in JSON. So a
    // piece is larger on the wire than its characters suggest.
    const long = Array.from({ length: 1500 }, (_, line) => `Line ${line}: "订单" is on its way.`).join('\n')
    await app.invoke('PluginHost.updateStream', { ...chat, content: long })
    expect(await app.invoke('PluginHost.finishStream', { ...chat, content: long })).toEqual({ ok: true })
    expect(texts().length).toBeGreaterThan(1)
    // Joined by line breaks the pieces give back the whole text, so it was divided between lines,
    // and no line is missing or there twice.
    expect(texts().join('\n')).toBe(long)
    expect(await app.invoke('PluginHost.finishStream', { ...chat, content: long })).toEqual({ ok: false })

    await peer.goAway()
    await soon(() => expect(states.at(-1)?.status).toBe('connecting'))
    const late = ['One', 'Two'].map((text) => send(chatId, text))
    // Gives both answers time to reach the host. A stream asked for before them would have nothing
    // to wait behind.
    await sleep(100)
    // While messages are late, no growing message is opened: it would appear in the chat before them.
    expect(await app.invoke('PluginHost.startStream', { ...chat, messageId })).toMatchObject({ ok: false })
    await peer.comeBack()
    await Promise.all(late)
    expect(texts().slice(-2)).toEqual(['One', 'Two'])

    await app.invoke('PluginHost.startStream', { ...chat, messageId })
    await app.invoke('PluginHost.updateStream', { ...chat, content: 'Half an' })
    // This second answer may not have been opened yet when the bot stops. Either way, none is left that still says
    // "Thinking".
    const toCome = app.invoke('PluginHost.startStream', { ...chat, messageId })
    await sleep(2)
    await app.invoke('PluginHost.stopPlugin', pluginId)
    await toCome
    expect(texts()).toContainEqual(expect.stringMatching(/^Half an\n\n.*\nInterrupted\.$/))
    expect(texts()).not.toContain('⏳ Thinking...')
  },
)

test('a bot that has lost its relay still passes on what people of another chat have for somebody', async () => {
  // One imitated platform lends its socket address as the relay and the other takes the answers,
  // so that each way can be cut by itself.
  const [relay, platform] = [await startTelegram(), await startTelegram()]
  peers.push(relay)
  const { wsUrl = '' } = relay.config
  const [{ id: pluginId, peer, states }] = await start([
    { ...platform, config: { ...platform.config, wsUrl } },
  ])
  await relay.goAway()
  await soon(() => expect(states.at(-1)?.problem).toBe('noRelay'))
  const request = { action: 'sendMessage' as const, params: { chatId: '42', content: 'Two teas' } }
  await app.invoke('PluginHost.execPlugin', { pluginId, fromChat: true, ...request })
  expect(peer.sent).toEqual([{ chatId: '42', text: 'Two teas' }])
})

test('a bot that hears and cannot answer says so, and answers once it can', async () => {
  const [relay, platform] = [await startTelegram(), await startTelegram()]
  peers.push(relay)
  const { wsUrl = '' } = relay.config
  const [{ peer, tasks, send, states, runs }] = await start([
    { ...platform, config: { ...platform.config, wsUrl } },
  ])
  await peer.goAway()
  relay.say('Are you there?')
  await soon(() => expect(tasks).toHaveLength(1))
  // Both are sent at once while the platform is away, and have to arrive in this order when it
  // returns.
  const answers = ['Yes', 'I am'].map((text) => send('42', text))
  const reason = expect.stringContaining('cannot be reached')
  await soon(() => expect(states.at(-1)).toMatchObject({ status: 'connecting', reason }))
  await peer.comeBack()
  await Promise.all(answers)
  expect(peer.sent.map(({ text }) => text)).toEqual(['Yes', 'I am'])
  await runs()
})

test('a bot answers also where the clock is wrong, and nobody whose message is old', async () => {
  // Through `NODE_OPTIONS` Node runs this module before the application's own code. It puts
  // `Date.now` forward by 8 * 36e5 ms, which is eight hours. The test itself keeps the right time.
  const ahead = 'const now = Date.now; Date.now = () => now() + 8 * 36e5'
  const env = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(ahead)}` }
  const [{ peer, tasks }] = await start([await startTelegram()], { env })
  // In seconds, as Telegram counts, and 16 minutes back. By the application's clock this message
  // is 8 hours and 16 minutes old and one written now is 8 hours old, so by that clock alone both
  // look long out of date.
  const date = Math.floor(Date.now() / 1000) - 16 * 60
  peer.sendBroken(JSON.stringify({ message: { message_id: 1, date, chat: { id: 42 }, text: 'Earlier' } }))
  peer.say('Now')
  // Neither of these messages says when it was written.
  peer.sendBroken(JSON.stringify({ message: { message_id: 2, chat: { id: 42 }, text: 'Undated' } }))
  // A time of 0 would be the year 1970. It counts as no time at all, so the message is heard.
  peer.sendBroken(JSON.stringify({ chatId: '42', messageId: '3', content: 'Of time 0', timestamp: 0 }))
  await soon(() => expect(tasks.map(({ content }) => content)).toEqual(['Now', 'Undated', 'Of time 0']))
})

test('a relay that only hangs up is tried less and less often', async () => {
  const server = createServer()
  const relay = new WebSocketServer({ server })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const peer = await startTelegram()
  await start([{ ...peer, config: { ...peer.config, wsUrl: address.replace('http', 'ws') } }])
  const times: number[] = []
  // Added after `start` has made its connection, which is thus neither counted nor closed by this
  // handler. The loop below closes it, and that sets off the attempts that are timed.
  relay.on('connection', (socket) => {
    times.push(performance.now())
    socket.close()
  })
  for (const socket of relay.clients) socket.close()
  // The gap between the first and the third attempt is both waits together: 2000 + 4000 ms. The
  // bound of 5900 leaves a little for timers that are not exact. Two equal waits of two seconds
  // would give 4000 and fail.
  const [first = 0, , third = 0] = await soon(() => {
    expect(times).toHaveLength(3)
    return times
  })
  // The waits between these attempts are two seconds and then four, however busy the machine is.
  expect(third - first).toBeGreaterThan(5900)
})

test.runIf(process.platform !== 'win32')('after the machine has slept, every bot connects anew', async () => {
  // On `SIGUSR2` the application's clock jumps by 6e4 ms, a minute, while its timers go on as
  // before. That is how a sleep of the machine looks from inside.
  const putForward = 'const now = Date.now; process.on("SIGUSR2", () => { Date.now = () => now() + 6e4 })'
  const env = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(putForward)}` }
  const bots = await start([await startFeishu(), await startDiscord(), await startTelegram()], { env })
  app.process.kill('SIGUSR2')
  for (const { peer, states, tasks, runs } of bots) {
    await soon(() => expect(states.map(({ reason }) => reason)).toContain('The computer was asleep.'))
    await runs()
    peer.say('Good morning')
    await soon(() => expect(tasks).toHaveLength(1))
    // The old connection has to be gone by now. With two of them one message could come twice.
    expect(peer.listeners()).toBe(1)
  }
})

test('what somebody in a chat asks the application itself is answered to the letter', async () => {
  const [{ id, peer, tasks }] = await start([await startTelegram()])
  // Notes the number of messages, speaks, and returns the text of the one message that came back.
  // It must not be called while another answer is still to come, which it would take for its own.
  const ask = async (text: string) => {
    const before = peer.sent.length
    peer.say(text)
    return soon(() => {
      expect(peer.sent.length).toBe(before + 1)
      return peer.sent.at(-1)?.text
    })
  }
  expect(await ask('/help@OrdersBot')).toMatch(
    /^📋 可用指令 \/ Available Commands\n\n\/help {6}— 显示此帮助信息\n.*\n直接发送消息即可与 AI 助手对话。$/s,
  )
  const session = await app.invoke('PluginHost.findSessionByChat', `plugin:${id}:chat:42`)
  const sessionId = session?.id ?? ''
  expect(session).toMatchObject({ title: 'Ada', mode: 'tavrin', plugin_id: id })
  // Meant for another bot, so nothing may come back. An answer would be taken by the next `ask`
  // and fail there.
  peer.say('/new@OtherBot')
  expect(await ask('@Orders Bot /STATS now')).toBe('暂无 Token 用量数据。\nNo token usage data available.')
  expect(await ask('/compress')).toBe('消息数量较少，无需压缩。\nToo few messages to compress.')

  const result = { type: 'tool_result', toolUseId: 'call', content: 'x'.repeat(201) }
  const thought = {
    type: 'thinking',
    thinking: 'Hm',
    encryptedContent: 'seal',
    encryptedContentProvider: 'anthropic',
  }
  // The index is also the time and the place in the order, so message 0 is the oldest and message
  // 8 the latest. Unless the caller says otherwise, a message is the user's and has no source.
  const add = (index: number, message: Partial<NewMessage>) =>
    app.invoke('DbService.addMessage', {
      id: `message ${index}`,
      sessionId,
      role: 'user',
      content: '"Hello"',
      createdAt: index,
      sortOrder: index,
      ...message,
    })
  const usage = JSON.stringify({
    inputTokens: 1500,
    outputTokens: 500,
    totalDurationMs: 90_000,
    requestTimings: [1, 2],
  })
  await add(0, { source: 'bot' })
  const words = { type: 'text', text: 'Let me look.' }
  await add(1, { role: 'assistant', source: 'bot', content: JSON.stringify([thought, words]), usage })
  await add(2, { content: JSON.stringify([result]) })
  // This question had an answer before, which was replaced.
  const replaced = JSON.stringify({ inputTokens: 1000, outputTokens: 500 })
  await add(3, { content: '"At the desk"', usage: replaced })
  for (let index = 4; index < 9; index++) await add(index, { role: 'assistant' })
  // The sums are 1500 + 1000 in and 500 + 500 out, together 3.5k. The three calls are the two
  // timings of message 1 and one for message 3, which has usage but no timings. Message 3 is a
  // question, so it adds tokens and no reply. Messages 4 to 8 have no usage and are not counted as
  // replies either.
  expect(await ask('/stats')).toMatch(
    /📊 总计: 3\.5k tokens\n {2}输入 \(Input\): {2}2\.5k\n {2}输出 \(Output\): 1\.0k\n\n🔄 API 调用次数: 3\n💬 助手回复数: 1\n⏱\uFE0F 总耗时: 1\.5min\n/,
  )
  // These are messages 0 to 8. The commands and their answers are not among them.
  expect(await ask('/status')).toMatch(
    /⚡ 运行状态: 运行中 ✅\n\n🤖 模型: 使用全局默认\n.*流式回复: ❌ 关闭\n.*💬 会话: Ada\n {2}消息数: 9\n/s,
  )

  const read = (wish: object) => app.invoke('PluginHost.listSessionMessages', { sessionId, ...wish })
  // The offset counts from the latest message: message 8 is passed over, the two before it are
  // taken, and they come in the order of time.
  expect((await read({ limit: 2, offset: 1 })).map(({ id }) => id)).toEqual(['message 6', 'message 7'])
  // The people of the chat learn nothing of what its owner does.
  expect((await read({ chatOnly: true })).map(({ id, content }) => [id, JSON.parse(content)])).toEqual([
    ['message 0', 'Hello'],
    ['message 1', [words]],
  ])

  expect(await ask('/compress')).toMatch(/清理了 2 条消息.*\nCompressed 2 messages/)
  const [, answer, results] = await app.invoke('DbService.listMessages', sessionId)
  // `toEqual` allows no further fields, so the encrypted content and its provider have to go
  // together with the thinking.
  expect(JSON.parse(answer?.content ?? '')).toEqual([
    { type: 'thinking', thinking: '[Thinking cleared during compression]' },
    words,
  ])
  expect(JSON.parse(results?.content ?? '')).toMatchObject([
    { content: '[Context compressed — stale tool result cleared]' },
  ])
  expect(await ask('/new')).toBe('✅ 会话已清空，开始新对话。\nSession cleared. Starting fresh.')
  // Three of nine messages are gone, though just two have the source `bot`. The third is the tool
  // result in message 2, which belongs to the bot's answer before it.
  expect(await app.invoke('DbService.getSessionRow', sessionId)).toMatchObject({
    title: 'Ada',
    // What the bot's owner has written is not cleared with the chat.
    message_count: 6,
  })

  // Every command so far was answered by the application itself. `/init` needs an agent, so it
  // gives both an answer in the chat and a task.
  expect(tasks).toEqual([])
  expect(await ask('/init')).toMatch(/^🔍 .*\nAnalyzing project structure to generate AGENTS\.md\.\.\.$/)
  await soon(() => expect(tasks).toHaveLength(1))
  const { workingFolder = '' } = tasks[0] ?? {}
  expect(tasks[0]).toMatchObject({
    isInit: true,
    content: expect.stringMatching(/^\[System Command: \/init]\n/),
  })
  expect(existsSync(workingFolder)).toBe(true)
  // A slash within the words makes no command.
  peer.say('What is 1/2 of it?')
  await soon(() => expect(tasks[1]).toMatchObject({ isInit: false, content: 'What is 1/2 of it?' }))
  const features = { autoReply: false, streamingReply: true, autoStart: true }
  await app.invoke('PluginHost.updatePlugin', { id, patch: { features } })
  expect(await ask('/init')).toMatch(/^❌ .*\nAuto reply is switched off/)
})

test('only what is meant for a bot comes, each chat is answered by itself, and a bot in trouble harms no other', async () => {
  const [feishu, discord, telegram] = await start([
    await startFeishu(),
    await startDiscord(),
    await startTelegram(),
  ])
  // The first two messages must be passed over. They are sent before the third, and a match
  // against a list also compares its length, so either of them would show as a second task.
  for (const { peer, tasks } of [feishu, discord]) {
    peer.say('Among ourselves', { inGroup: true, mentionsBot: false })
    peer.say('For another bot', { inGroup: true, byBot: true })
    peer.say('For the bot', { inGroup: true })
    await soon(() => expect(tasks).toMatchObject([{ content: 'For the bot', chatType: 'group' }]))
  }
  // No JSON at all, JSON that is no object, and an object whose fields are of the wrong kinds.
  // None of them may cost the messages that follow.
  telegram.peer.sendBroken('{')
  telegram.peer.sendBroken('null')
  telegram.peer.sendBroken(JSON.stringify({ message: 7, entry: 'x', chatId: {}, content: [] }))
  // One chat writes 2000 messages without a pause. The question of another chat behind them must
  // still come through, and fewer than 600 tasks in all show that most of the flood was not passed
  // on.
  for (let index = 0; index < 2000; index++) telegram.peer.say(`Flood ${index}`, { chatId: '666' })
  telegram.peer.say('Where is my order?')

  // A Discord channel takes five messages a second, and ten people write at once.
  const chats = Array.from({ length: 10 }, (_, index) => String(index + 100))
  for (const chatId of chats) discord.peer.say(`Question ${chatId}`, { chatId })
  await soon(() => expect(discord.tasks).toHaveLength(11))
  // All 70 messages are handed over at once. With five a second in a channel, at least two of the
  // seven in each chat have to wait, and they must still keep their order.
  await Promise.all(
    chats.flatMap((chatId) =>
      Array.from({ length: 7 }, (_, index) => discord.send(chatId, `${chatId} ${index}`)),
    ),
  )
  for (const chatId of chats) {
    const texts = textsIn(discord.peer, chatId)
    expect(texts).toEqual(Array.from({ length: 7 }, (_, index) => `${chatId} ${index}`))
  }
  await soon(() => expect(telegram.tasks.map(({ content }) => content)).toContain('Where is my order?'))
  expect(telegram.tasks.length).toBeLessThan(600)
  expect([feishu, discord, telegram].map(({ states }) => states.at(-1)?.status)).toEqual([
    'running',
    'running',
    'running',
  ])
})

// Each frame has the outer form of its platform, with nothing or something unreadable in the place
// of the message, so it gets past a check of the form alone.
test.each([
  ['WhatsApp', startWhatsApp, { entry: [null] }],
  ['Discord', startDiscord, { op: 0, t: 'MESSAGE_CREATE', d: null }],
  [
    'DingTalk',
    startDingTalk,
    { type: 'CALLBACK', headers: { topic: ROBOT_TOPIC, messageId: 'x' }, data: '{' },
  ],
])('%s: what nobody expects costs no other message', async (_, open, frame) => {
  const [{ peer, tasks }] = await start([await open()])
  peer.sendBroken(JSON.stringify(frame))
  peer.say('And this one?')
  await soon(() => expect(tasks).toMatchObject([{ content: 'And this one?' }]))
})

test('DingTalk: what is not an answer arrives as well, in a group and with one person', async () => {
  const [{ peer, tasks, send, states }] = await start([
    await startDingTalk({ streams: true, lacksRight: true }),
  ])
  peer.say('How late?', { chatId: 'ada' })
  peer.say('How late?', { chatId: 'group', inGroup: true })
  await soon(() => expect(tasks).toHaveLength(2))
  // The platform lets this bot make cards, but not change their text bit by bit. The first card still shows the answer, and
  // no more are made after it.
  const chat = { pluginId: tasks[0]?.pluginId ?? '', chatId: 'ada' }
  expect(await app.invoke('PluginHost.startStream', chat)).toMatchObject({ ok: true })
  expect(await app.invoke('PluginHost.finishStream', { ...chat, content: 'Late.' })).toEqual({ ok: true })
  expect(await app.invoke('PluginHost.startStream', chat)).toMatchObject({ ok: false })
  expect(states.at(-1)).toMatchObject({ status: 'running', problem: 'noCards' })

  // From here on the webhooks and the token that the platform gave out no longer serve, so the
  // report needs another way and a new token.
  peer.endWebhooks()
  peer.endToken()
  const report = Array.from({ length: 800 }, (_, line) => `${line}: "订单"已经发货。`).join('\n')
  for (const chatId of ['ada', 'group']) await send(chatId, report)
  // The finished card is the first entry for this person, so its text precedes the report.
  expect(textsIn(peer, 'ada').join('\n')).toBe(`Late.\n${report}`)
  expect(textsIn(peer, 'group').join('\n')).toBe(report)
  expect(
    await app.invoke('PluginHost.execPlugin', { pluginId: chat.pluginId, action: 'listGroups' }),
  ).toMatchObject([{ id: 'group', name: 'Orders', memberCount: 3 }])

  // After the restart the application has heard nothing from `ada` yet, and must still be able to
  // write to this person.
  app = await app.restart()
  await app.invoke('PluginHost.updatePlugin', { id: chat.pluginId, patch: { config: peer.config } })
  await app.invoke('PluginHost.startPlugin', chat.pluginId)
  const params = { chatId: 'ada', content: 'The next day' }
  await app.invoke('PluginHost.execPlugin', { pluginId: chat.pluginId, action: 'sendMessage', params })
  expect(textsIn(peer, 'ada').at(-1)).toBe('The next day')
})

test('a picture comes along with the message that asks about it', async () => {
  const bots = await start([await startFeishu(), await startDiscord(), await startTelegram()])
  for (const { peer, tasks } of bots) {
    // The picture hangs on Bob's message, to which the question replies. It comes both as an image
    // and as the words '[A picture]' in place of a text.
    peer.say('What is this?', { repliesTo: { from: 'Bob' } })
    await soon(() => expect(tasks).toMatchObject([{ images: [{}], repliesTo: { content: '[A picture]' } }]))
    expect(tasks[0]?.repliesTo).toMatchObject({ senderName: 'Bob', isOwn: false })
  }
})

test('Telegram: an answer stands in the topic in which somebody asked, whoever he is, and where the group is now', async () => {
  const [{ peer, tasks, send }] = await start([await startTelegram()])
  const chat = { id: -5, type: 'supergroup', title: 'Orders' }
  // In a topic Telegram lets a message reply to the one that opened the topic, even when nobody
  // meant to reply. So that reply gives the name 'Returns' and leaves `repliesTo` empty.
  const message = {
    ...{ message_id: 1, date: Math.floor(Date.now() / 1000), chat, text: 'How late?' },
    ...{ is_topic_message: true, message_thread_id: 9 },
    reply_to_message: { forum_topic_created: { name: 'Returns' } },
    // An administrator who does not show his name.
    from: { id: 1_087_968_824, is_bot: true, first_name: 'Group' },
    sender_chat: chat,
  }
  peer.sendBroken(JSON.stringify({ message }))
  await soon(() => expect(tasks).toMatchObject([{ chatName: 'Orders / Returns', senderName: 'Orders' }]))
  expect(tasks[0]?.repliesTo).toBeUndefined()
  await send(tasks[0]?.chatId ?? '', 'Late.')
  await send(GROWN_GROUP, 'The daily report')
  // The id `-5/9` holds chat -5 and thread 9, so an answer finds the topic by itself. The second
  // message was sent to the id in `GROWN_GROUP` and lands in -1007.
  expect(peer.sent).toEqual([
    { chatId: '-5/9', text: 'Late.' },
    { chatId: '-1007', text: 'The daily report' },
  ])
})

test('a WeCom bot writes to nobody but the one who is meant, and says why it cannot', async () => {
  // The clock of WeCom's server is wrong, which must not matter to the Telegram bot.
  network.aheadMs = 3_600_000
  const platform = await startWeCom()
  network.aheadMs = 0
  const [wecom, telegram] = await start([platform, await startTelegram()])
  const { peer, send, states } = wecom
  for (const chatId of ['@all', 'ada|bob']) await expect(send(chatId, 'Hi')).rejects.toThrow('one person')
  // A refused address leaves the bot running with a problem, and the next message that gets
  // through clears it. A refused `agentId`, further down, ends in the status `error` instead.
  peer.knowAddress(false)
  await expect(send('ada', 'Hi')).rejects.toThrow('not allow to access from your ip')
  expect(states.at(-1)).toMatchObject({ status: 'running', problem: 'unknownAddress' })
  peer.knowAddress(true)
  await send('ada', 'Hi')
  expect(states.at(-1)).toMatchObject({ status: 'running', reason: undefined })
  expect(peer.sent).toEqual([{ chatId: 'ada', text: 'Hi' }])
  telegram.peer.say('Hello')
  await soon(() => expect(telegram.tasks).toHaveLength(1))

  const config = { ...peer.config, agentId: '7' }
  await app.invoke('PluginHost.updatePlugin', { id: wecom.id, patch: { config } })
  await app.invoke('PluginHost.startPlugin', wecom.id)
  await expect(send('ada', 'Hi')).rejects.toThrow('invalid agentid')
  expect(states.at(-1)).toMatchObject({ status: 'error', problem: 'refused' })
})

test.each([
  ['Feishu', startFeishu],
  ['WeCom', startWeCom],
  ['Telegram', startTelegram],
  ['WhatsApp', startWhatsApp],
])('%s: whoever tells where he is, is heard', async (_, open) => {
  const [{ peer, tasks }] = await start([(await open()) as ChatPlatform])
  // The text is empty, so a bot that passes on words alone would drop the message.
  peer.say('', { place: true })
  await soon(() => expect(tasks).toMatchObject([{ content: '[User shared a place: 52.5, 13.4]' }]))
})

test('what WhatsApp takes and then does not deliver shows in the settings', async () => {
  const [{ peer, states }] = await start([await startWhatsApp()])
  // The platform reports the fate of a message after it has accepted it. A failure leaves the bot
  // running, and a later delivery takes the reason away.
  peer.report('failed')
  const reason = 'Re-engagement message'
  await soon(() => expect(states.at(-1)).toMatchObject({ status: 'running', problem: 'undelivered', reason }))
  peer.report('delivered')
  await soon(() => expect(states.at(-1)).toMatchObject({ status: 'running', reason: undefined }))
})

test('a question is kept until it is answered, whatever ends meanwhile', async () => {
  const [{ id, peer, tasks }] = await start([await startTelegram()])
  const messageId = peer.say('Where is my order?')
  peer.say('And when does it come?')
  await soon(() => expect(tasks).toHaveLength(2))
  const [first, second] = tasks.map(({ taskId }) => taskId)
  await app.invoke('PluginHost.tasksTaken', { taskIds: [first ?? ''] })

  /** How many tasks the page had received when the host answered its first request. */
  let together = 0
  // `SIGKILL` leaves the application no moment to save anything, so what comes back was stored
  // before. The listener is added before the bot starts, so that no task is missed. `push` returns
  // the new length, so only the first task goes on to the ping, and `together` then holds how many
  // had arrived when its answer came.
  const startAgain = async () => {
    app.process.kill('SIGKILL')
    app = await app.restart()
    const heard: (typeof tasks)[0][] = []
    app.on('PluginHost.autoReplyTask', async (task) => {
      if (heard.push(task) > 1) return
      // The test may kill the host before this request is answered.
      await app.invoke('AppInfo.ping').catch(() => undefined)
      together = heard.length
    })
    await app.invoke('PluginHost.updatePlugin', { id, patch: { config: peer.config } })
    await app.invoke('PluginHost.startPlugin', id)
    return heard
  }
  const expected = [
    { taskId: first, content: 'Where is my order?', isStored: true, isOver: false },
    { taskId: second, content: 'And when does it come?', isOver: false },
  ]
  let heard = await startAgain()
  await soon(() => expect(heard).toMatchObject(expected))
  await soon(() => expect(together).toBe(2))
  // The platform repeats the message, since it has not heard that it arrived.
  peer.say('Where is my order?', { messageId })

  // Once the first question is answered, only the other one comes again after a restart.
  const chat = { pluginId: id, action: 'sendMessage' as const }
  const params = { chatId: heard[0]?.chatId ?? '', content: 'It is on its way.' }
  // `kept.taskIds` ties the answer to its question, so the question does not come again. The
  // repeated message above must not bring it back either.
  await app.invoke('PluginHost.execPlugin', { ...chat, params, kept: { taskIds: [first ?? ''] } })
  heard = await startAgain()
  await soon(() => expect(heard).toMatchObject(expected.slice(1)))
  // A question that has ended the application several times is given up.
  heard = await startAgain()
  // This is the third restart with the second question open. After the first two `isOver` was
  // false, now it is true, and nothing is sent to the chat for it.
  await soon(() => expect(heard).toMatchObject([{ taskId: second, isOver: true }]))
  expect(peer.sent.map(({ text }) => text)).toEqual(['It is on its way.'])
})

test('an owner who has shared the folder of a chat or of all gets his own, and keeps what he chooses later', async () => {
  const [{ id: pluginId }] = await start([await startTelegram()])
  const bot = join(app.dataDir, 'plugins', pluginId)
  const inChat = (chatId: string) => join(bot, 'chats', chatId)
  // One session for each case: chat 1 in the folder of the whole bot, chat 2 in its own, chat 3 in
  // a folder outside the bot's, and two sessions that belong to no chat.
  const folders: [id: string, folder: string, chatId?: string][] = [
    ['first', bot, '1'],
    ['second', inChat('2'), '2'],
    ['third', app.home, '3'],
    ['copy', inChat('2')],
    ['prices', bot],
  ]
  const times = { createdAt: 1, updatedAt: 1 }
  for (const [id, workingFolder, chatId] of folders) {
    const ofChat = chatId && { pluginId, externalChatId: `plugin:${pluginId}:chat:${chatId}` }
    await app.invoke('DbService.createSession', {
      id,
      title: id,
      mode: 'tavrin',
      workingFolder,
      ...times,
      ...ofChat,
    })
  }
  const job = { name: 'Report', prompt: 'Sum up', schedule: { kind: 'every' as const, every: 86_400_000 } }
  for (const [sessionId, workingFolder] of folders.slice(0, 2))
    await app.invoke('CronScheduler.addJob', { ...job, sessionId, workingFolder, madeBy: 'owner' })
  const startAgain = async () => {
    app = await app.restart()
    await app.invoke('PluginHost.getStatuses')
  }
  const find = async () => {
    const rows = await app.invoke('DbService.listSessions')
    return folders.map(([id]) => rows.find((row) => row.id === id)?.working_folder)
  }
  const [first, second] = [`${inChat('1')}.owner`, `${inChat('2')}.owner`]
  await startAgain()
  // `first` had the folder of all chats and gets `1.owner`, `second` had that of chat 2 and gets
  // `2.owner`. `copy` belongs to no chat but shared the folder of chat 2, and follows `second` to
  // the same place. `third` stays in the home folder, and `prices` in the bot's.
  await soon(async () => expect(await find()).toEqual([first, second, app.home, second, bot]))
  const jobs = await app.invoke('CronScheduler.listJobs')
  // Jobs keep their folders, where the files lie that they read and write, such as a price list for all chats.
  expect(jobs).toMatchObject([{ workingFolder: inChat('2') }, { workingFolder: bot }])

  // The owner chooses the bot's folder again, for example to put in order what all chats read.
  await app.invoke('DbService.updateSession', { id: 'first', patch: { workingFolder: bot } })
  await startAgain()
  // The owner's choice stands, although a session in this folder was moved at the first restart.
  // So the move is made once and not at each start.
  expect(await find()).toEqual([bot, second, app.home, second, bot])
})

test('an answer that is more than a day late is not sent, and its conversation hears of it', async () => {
  const [{ id, peer }] = await start([await startTelegram()])
  await peer.goAway()
  const params = { chatId: '42', content: 'At nine.' }
  const kept = { sessionId: 'session', messageId: 'answer' }
  const request = { pluginId: id, kept, action: 'sendMessage' as const, params }
  // Not awaited, because the platform is away and the application is killed while the request is
  // open. The catch keeps a rejection from failing the test.
  app.invoke('PluginHost.execPlugin', request).catch(() => undefined)
  const file = join(app.dataDir, 'data.db')
  // Writes to the database while the application has it open, and waits up to five seconds for a
  // lock. `using` closes it after each try. A time of 1 lies in 1970, far more than a day ago.
  const age = () => {
    using database = new DatabaseSync(file, { timeout: 5000 })
    return database.prepare(`UPDATE bot_answers SET content = json_set(content, '$.createdAt', 1)`).run()
  }
  // No row is changed until the answer has been stored, so this also waits for that.
  await soon(() => expect(age().changes).toBe(1))
  app.process.kill('SIGKILL')
  await peer.comeBack()
  app = await app.restart()
  const taken: object[] = []
  app.on('PluginHost.messageTaken', (event) => taken.push(event))
  await app.invoke('PluginHost.updatePlugin', { id, patch: { config: peer.config } })
  await app.invoke('PluginHost.startPlugin', id)
  await soon(() => expect(taken).toEqual([{ ...kept, reason: expect.stringContaining('day') }]))
  expect(peer.sent).toEqual([])
})

test.runIf(process.platform === 'linux')(
  'on a full disk, a chat that is known is still answered',
  async () => {
    const [{ peer, tasks, send }] = await start([await startTelegram()])
    peer.say('Hello')
    await soon(() => expect(tasks).toHaveLength(1))
    // Takes effect on the running process: from now on it may not write past the first byte of a
    // file, which serves as a full disk. The first message came before, so its chat is already
    // known.
    spawnSync('prlimit', ['--pid', `${app.process.pid}`, '--fsize=1:unlimited'])
    peer.say('Are you there?')
    await soon(() => expect(tasks).toMatchObject([{}, { content: 'Are you there?' }]))
    await send('42', 'Yes')
    expect(peer.sent).toMatchObject([{ text: 'Yes' }])
  },
)

test.runIf(process.platform === 'linux')('a bot starts with the application, and quits with it', async () => {
  keyring = await startKeyring()
  const [{ id, peer }] = await start([await startFeishu()], { env: keyring.env })
  const [, other] = await app.invoke('PluginHost.listPlugins')
  const file = await readFile(join(app.dataDir, 'plugins.json'), 'utf8')
  expect(file).toContain(peer.config.appId)
  expect(file).not.toContain('geheim')
  // The blanks and the `~` are there to be tidied: the list trims the keys and turns `~/docs` into
  // a folder of the home. `autoStart` is off so that this bot does not run after the restart.
  await app.invoke('PluginHost.addPlugin', {
    id: 'second',
    type: 'feishu-bot',
    name: 'Second',
    enabled: true,
    userSystemPrompt: '',
    config: { appId: ' a ', appSecret: ' b ' },
    createdAt: 1,
    features: { autoReply: true, streamingReply: true, autoStart: false },
    permissions: {
      allowReadHome: false,
      readablePathPrefixes: ['~/docs'],
      allowShell: false,
      allowWriteOutside: false,
      allowSubAgents: false,
    },
  })

  peer.say('Work')
  await soon(() => expect(peer.listeners()).toBe(1))
  await sleep(200)
  // Leaves a growing message open, which the application has to end with 'Interrupted.' while it
  // quits, in less than two seconds.
  await app.invoke('PluginHost.startStream', { pluginId: id, chatId: 'oc_1' })
  const before = performance.now()
  await endProcess(app.process)
  expect(performance.now() - before).toBeLessThan(2000)
  expect(peer.sent.at(-1)?.text).toContain('Interrupted.')
  await soon(() => expect(peer.listeners()).toBe(0))

  app = await app.restart()
  // A job's message waits for a bot that is about to start, and for no other one.
  const params = { chatId: 'oc_1', content: 'Two orders.' }
  // The first bot starts with the application, so its message is held back until then. The second
  // has `autoStart` off, so waiting could go on without end, and the message fails instead.
  const bring = (pluginId: string) =>
    app.invoke('PluginHost.execPlugin', { pluginId, waitsForStart: true, action: 'sendMessage', params })
  await bring(id)
  expect(peer.sent.at(-1)).toMatchObject({ text: 'Two orders.' })
  await expect(bring('second')).rejects.toThrow('not running')
  const bots = await app.invoke('PluginHost.listPlugins')
  expect(bots.find((bot) => bot.id === 'second')).toMatchObject({
    config: { appId: 'a', appSecret: 'b' },
    permissions: { readablePathPrefixes: [join(app.home, 'docs')] },
  })
  expect(await app.invoke('PluginHost.getStatuses')).toMatchObject([{ pluginId: id, status: 'running' }])
  await app.invoke('PluginHost.updatePlugin', { id, patch: { name: ' ' } })
  expect((await app.invoke('PluginHost.readPlugins'))[0]?.name).toBe('Feishu Bot')
  expect(await app.invoke('PluginHost.removePlugin', id)).toMatchObject({
    error: 'Built-in plugins cannot be removed',
  })
  expect(await app.invoke('PluginHost.removePlugin', 'second')).toEqual({ success: true })
  // `other` is a built-in bot that nobody has set up, so its keys are empty.
  expect(await app.invoke('PluginHost.startPlugin', other?.id ?? '')).toMatchObject({
    error: 'Missing required config: App Key and App Secret must be provided',
  })
})

test('whoever starts a bot while the application begins hears how that goes', async () => {
  const [{ id: pluginId, peer }] = await start([await startTelegram()])
  peer.withdraw()
  app = await app.restart()
  await app.invoke('PluginHost.updatePlugin', { id: pluginId, patch: { config: peer.config } })
  const params = { chatId: '42', content: 'Two orders.' }
  // The message waits until the application has started its bots.
  const request = { pluginId, waitsForStart: true, action: 'sendMessage' as const, params }
  let hasBegun = false
  app.invoke('PluginHost.execPlugin', request).catch(() => {
    hasBegun = true
  })
  const refused = { error: expect.stringContaining('Unauthorized') }
  // Asks again and again while the application is still beginning. The waiting message fails once
  // the bot's own start has failed, which sets `hasBegun` and ends the loop. Whatever moment a
  // request falls into, it must hear the refusal.
  while (!hasBegun) expect(await app.invoke('PluginHost.startPlugin', pluginId)).toMatchObject(refused)
})

test('agents send files, mention people and read history through a Feishu bot, and hear what is refused', async () => {
  const [{ id: pluginId, peer, send, tasks, states }] = await start([await startFeishu()])
  // The conversation is called by its chat or sender once their names are known.
  peer.beBusy(2)
  // In the first round the name cannot be had yet, so the title is the id of the sender. The
  // second message brings the name.
  for (const count of [1, 2]) {
    peer.say('Hello', { chatId: 'oc_ada' })
    await soon(() => expect(tasks).toHaveLength(count))
    const [session] = await app.invoke('PluginHost.listSessions', pluginId)
    expect(session?.title).toBe(count === 1 ? 'ou_ada' : 'Ada')
  }
  peer.say('Hello', { chatId: 'oc_group', inGroup: true })
  // Windows allows no file names with quotes or question marks.
  const [name, sent] =
    process.platform === 'win32'
      ? ['A report.PDF', 'A report.PDF']
      : ['A "report"?.PDF', 'A %22report%22?.PDF']
  const [chatId, path] = ['oc_group', join(app.home, name)]
  await writeFile(path, 'pages')
  const sendFile = (filePath: string, fromChat = false) =>
    app.invoke('PluginHost.sendFeishuFile', { pluginId, chatId, filePath, fromChat })
  const sendMention = (args: { chatId: string; text?: string; atAll?: boolean }) =>
    app.invoke('PluginHost.sendFeishuMention', { pluginId, ...args })

  expect(await sendFile(` ${path} `)).toEqual({ ok: true, messageId: expect.any(String) })
  const upload = peer.requests.find(({ path }) => path === '/open-apis/im/v1/files')
  // The type is found although the ending is in capitals. In the name a quote becomes `%22`, since
  // quotes enclose it in the form.
  expect(String(upload?.body)).toMatch(/name="file_type"\r\n\r\npdf\r\n.*\r\n\r\npages\r\n/s)
  expect(String(upload?.body)).toContain(`filename="${sent}"\r\n`)
  // The scheme in capitals must still count as an address and not as a path. The server runs on
  // this machine: for the owner the download is tried and ends with HTTP 400, while a request from
  // a chat is refused because it would reach into the computer's own network.
  const picture = `${peer.env.FEISHU_API_URL?.replace('http', 'HTTP')}/open-apis/picture.png?size=2`
  expect(await sendFile(picture)).toMatchObject({ error: 'Download URL failed: HTTP 400' })
  expect(await sendFile(picture, true)).toMatchObject({ error: expect.stringContaining('its own network') })
  const shop = await listen(createServer((_, response) => response.end('pages')))
  // The name comes from the path of the address, with the query cut off and the percent signs
  // decoded. Its ending gives the type.
  expect(await sendFile(`${shop.address}/%E8%AE%A2%E5%8D%95.pdf?v=2`)).toMatchObject({ ok: true })
  await shop.close()
  expect(String(peer.requests.findLast(({ path }) => path === '/open-apis/im/v1/files')?.body)).toMatch(
    /\r\npdf\r\n.*filename="订单.pdf"/s,
  )
  const video = join(app.home, '产品介绍.mp4')
  await writeFile(video, 'pictures')
  expect(await sendFile(video)).toMatchObject({ ok: true })
  expect(await sendFile('.ssh/id_rsa')).toMatchObject({ error: expect.stringContaining('whole path') })
  expect(await sendFile('/nowhere')).toMatchObject({ error: 'File not found: /nowhere' })
  await peer.goAway()
  await soon(() => expect(states.at(-1)?.status).toBe('connecting'))
  // Sent while the bot has no connection. It has to wait for that and then succeed, not fail at
  // once.
  const late = sendFile(video, true)
  await peer.comeBack()
  expect(await late).toMatchObject({ ok: true })

  expect(await sendMention({ chatId, atAll: true, text: 'Come' })).toMatchObject({ ok: true })
  expect(JSON.parse(peer.sent.at(-1)?.text ?? '')).toEqual({
    zh_cn: {
      content: [
        [
          { tag: 'at', user_id: 'all' },
          { tag: 'text', text: ' Come' },
        ],
      ],
    },
  })
  expect(await sendMention({ chatId })).toMatchObject({ error: 'Message content is empty' })
  // A block of 3000 lines, about 27,000 characters, which comes in several messages. Each must
  // have its own pair of fences: where the text is divided, the block is closed and then opened
  // again in the next piece.
  const report = `## Orders\n\`\`\`\n${'48113 订单\n'.repeat(3000)}\`\`\``
  const before = peer.sent.length
  await send(chatId, report)
  const pieces = peer.sent.slice(before)
  expect(pieces.length).toBeGreaterThan(1)
  for (const { text, isDrawn } of pieces) expect([isDrawn, text.match(/```/g)?.length]).toEqual([true, 2])
  // The words of an answer never call a whole group.
  await send(chatId, '<at user_id="all"></at> Come')
  // The same wish in the form of a post. It arrives letter for letter, with `msg_type` and all,
  // and is not turned into a mention.
  const everybody = JSON.stringify({ msg_type: 'post', content: [[{ tag: 'at', user_id: 'all' }]] })
  await send(chatId, everybody)
  // One more than an answer may mention. The first five tags stay, and the sixth has its opening
  // sign replaced by `‹`.
  const people = Array.from({ length: 6 }, (_, index) => `ou_${index}`)
  await send(chatId, people.map((id) => `<at user_id="${id}"></at>`).join(''))
  const oneByOne = JSON.stringify({
    msg_type: 'post',
    content: [people.map((user_id) => ({ tag: 'at', user_id }))],
  })
  await send(chatId, oneByOne)
  expect(peer.sent.slice(-4).map(({ text }) => text)).toEqual([
    '‹at user_id="all"></at> Come',
    everybody,
    expect.stringMatching(/^(<at [^<‹]*<\/at>){5}‹at /),
    oneByOne,
  ])
  expect(await sendMention({ chatId: 'oc_ada', text: 'Come' })).toMatchObject({
    error: 'FeishuAtMember is only available in group chats.',
  })
  expect(
    await app.invoke('PluginHost.listFeishuChatMembers', { pluginId, chatId, pageSize: 80 }),
  ).toMatchObject({ items: [{ name: 'Ada' }] })
  // The size of 80 that was asked for is cut to 50.
  expect(peer.requests.at(-1)?.query.get('page_size')).toBe('50')

  // If one of several people is not reached, the answer is an error that names the one concerned.
  const urgent = { pluginId, messageId: 'om_1', urgentTypes: ['app', 'sms'] }
  expect(await app.invoke('PluginHost.sendFeishuUrgent', { ...urgent, userIds: ['ou_ada'] })).toEqual({
    ok: true,
  })
  expect(
    await app.invoke('PluginHost.sendFeishuUrgent', { ...urgent, userIds: ['ou_ada', 'ou_bob'] }),
  ).toEqual({ error: expect.stringContaining('ou_bob') })
  expect(await app.invoke('PluginHost.listFeishuBitableApps', { pluginId })).toEqual({
    ok: true,
    data: { items: [{ app_token: 'bitable_1', name: 'bitable' }] },
  })
  const table = { pluginId, appToken: 'bitable_1', tableId: 'tbl' }
  const records = [{ record_id: 'rec', fields: { Name: 'Ada' } }]
  const written = { ok: true, data: { records } }
  expect(await app.invoke('PluginHost.createFeishuBitableRecords', { ...table, records })).toEqual(written)
  expect(await app.invoke('PluginHost.updateFeishuBitableRecords', { ...table, records })).toEqual(written)

  const read = { pluginId, action: 'getGroupMessages', params: { chatId } } as const
  expect(await app.invoke('PluginHost.execPlugin', read)).toMatchObject([
    { content: 'first' },
    { content: 'latest' },
  ])
  await expect(app.invoke('PluginHost.execPlugin', { ...read, pluginId: 'x' })).rejects.toThrow(
    'Plugin x is not running',
  )
  // `execPlugin` rejects when it fails, unlike the calls above that answer with an `error` field.
  // The message names the platform and the action, and then gives the platform's own words.
  await expect(
    app.invoke('PluginHost.execPlugin', {
      pluginId,
      action: 'sendMessage',
      params: { chatId: 'oc_other', content: 'Hi' },
    }),
  ).rejects.toThrow('Feishu sendMessage failed: Bot/User can NOT be out of the chat.')
})
