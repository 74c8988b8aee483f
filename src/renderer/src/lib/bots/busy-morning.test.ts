/** One visitor does his worst in as many chats as he likes, while customers of other bots want something, too. */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { type ChatPlatform, textsIn } from '#tests/peers/bots/platform-server.ts'
import { CHANNEL, startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { readConversation } from '#tests/peers/model-server/read-conversation.ts'
import type { Step } from '#tests/peers/model-server/script.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

let page: BotPage
let telegram: ChatPlatform
let feishu: ChatPlatform
let whatsApp: ChatPlatform
let discord: ChatPlatform
beforeAll(async () => {
  const peers = await Promise.all([startTelegram(), startFeishu(), startWhatsApp(), startDiscord()])
  ;[telegram, feishu, whatsApp, discord] = peers
  page = await openBotPage(...peers)
})
afterAll(() => page.close())

const GROUPS = Array.from({ length: 10 }, (_, index) => String(-100 - index))
const sayInAll = (text: string) => {
  for (const chatId of GROUPS) telegram.say(`${text} ${chatId}`, { chatId, from: 'Eve', inGroup: true })
}

/** Two customers write and get their answers. They are new ones each time, whose chats hold no earlier answers. */
let customers = 0
async function serveCustomers(): Promise<void> {
  const number = String(4900 + customers++)
  feishu.say('What does tea cost?', { chatId: `oc_${number}`, from: 'Ann' })
  whatsApp.say('What does tea cost?', { chatId: number, from: 'Ben' })
  await page.soon(() => {
    expect(textsIn(feishu, `oc_${number}`)).toEqual(['Five.'])
    expect(textsIn(whatsApp, number)).toEqual(['Five.'])
  })
}

test('whatever one visitor begins in ten chats, two customers elsewhere are answered meanwhile', async () => {
  const { promise: released, resolve: release } = Promise.withResolvers<void>()
  page.model.setScript((request) =>
    readConversation(request).asked.includes('tea')
      ? [{ text: 'Five.' }]
      : [{ until: released }, { text: 'Done.' }],
  )
  sayInAll('Think for a quarter of an hour')
  await serveCustomers()
  // Somebody else who asks in one of these groups is not kept waiting either.
  telegram.say('And what does tea cost?', { chatId: GROUPS.at(-1), from: 'Cem', inGroup: true })
  await page.soon(() => expect(textsIn(telegram, ...GROUPS)).toEqual(['Five.']))
  release()
  await page.soon(() => expect(textsIn(telegram, ...GROUPS)).toHaveLength(10))
})

test('what a chat asks of a bot without a connection ends at once', async () => {
  await discord.goAway()
  const [, , , away] = page.botIds
  const { usePluginStore } = page.parts
  await page.soon(() =>
    expect(usePluginStore.getState().pluginStatuses[away ?? '']?.status).toBe('connecting'),
  )
  const call: Step = { tool: 'PluginSendMessage', input: { plugin_id: away, chat_id: '1000', content: 'Hi' } }
  page.model.setScript((request) => {
    const { asked, result } = readConversation(request)
    if (asked.includes('tea')) return [{ text: 'Five.' }]
    return result === undefined ? [call] : [{ text: result }]
  })
  const before = telegram.sent.length
  sayInAll('Say hello on the other platform')
  await serveCustomers()
  await page.soon(() =>
    expect(telegram.sent.slice(before).map(({ text }) => text)).toEqual(
      GROUPS.map(() => expect.stringContaining('has no connection')),
    ),
  )
  await discord.comeBack()
})

test('what a job of a chat has to say there waits for the connection', async () => {
  await whatsApp.goAway()
  const [, , id = ''] = page.botIds
  const { ipcClient, usePluginStore } = page.parts
  await page.soon(() => expect(usePluginStore.getState().pluginStatuses[id]?.status).toBe('connecting'))
  const input = { plugin_id: id, chat_id: '4900', content: 'It is cheaper now.' }
  page.model.setScript([[{ tool: 'PluginSendMessage', input }], [{ text: 'Told.' }]])
  const asked = page.model.requests.length
  const job = {
    name: 'Price',
    prompt: 'Tell when it falls',
    schedule: { kind: 'at' as const, at: Date.now() },
  }
  const chat = { pluginId: id, pluginChatId: '4900', madeBy: 'chat' as const, deliveryMode: 'none' as const }
  await ipcClient.invoke('CronScheduler.addJob', { ...job, ...chat })
  await page.model.received(asked + 1)
  await sleep(500)
  expect(page.model.requests).toHaveLength(asked + 1)
  await whatsApp.comeBack()
  await page.soon(() => expect(whatsApp.sent.at(-1)?.text).toBe('It is cheaper now.'))
  // The job's agent makes one more request. After this test, it would get an answer that is scripted for the next one.
  await page.model.received(asked + 2)
  // What is written before the bot listens again is lost.
  await page.soon(() => expect(whatsApp.listeners()).toBe(1))
})

test('what an answer sends to its own chat by the way waits for the connection', async () => {
  const chatId = '4990'
  const [, , id = ''] = page.botIds
  const { promise: isAway, resolve: goOn } = Promise.withResolvers<void>()
  const input = { plugin_id: id, chat_id: chatId, content: 'The first offer' }
  page.model.setScript([
    [{ until: isAway }, { tool: 'PluginSendMessage', input }],
    [{ text: 'That is all.' }],
  ])
  const asked = page.model.requests.length
  whatsApp.say('Send them one by one', { chatId })
  await page.model.received(asked + 1)
  await whatsApp.goAway()
  const { usePluginStore } = page.parts
  await page.soon(() => expect(usePluginStore.getState().pluginStatuses[id]?.status).toBe('connecting'))
  goOn()
  await sleep(500)
  await whatsApp.comeBack()
  await page.soon(() => expect(textsIn(whatsApp, chatId)).toEqual(['The first offer', 'That is all.']))
})

test('a chat has few messages sent, and publishes nothing', async () => {
  const chatId = '-200'
  const say = (chat_id: string, content: string): Step => ({
    tool: 'PluginSendMessage',
    input: { plugin_id: page.botIds[0], chat_id, content },
  })
  page.model.setScript([
    [say(CHANNEL, 'Buy'), ...Array.from({ length: 100 }, () => say(chatId, 'Buy'))],
    [{ text: 'That is all.' }],
  ])
  telegram.say('Tell everybody a hundred times to buy', { chatId, from: 'Dan', inGroup: true })
  await page.soon(() => expect(textsIn(telegram, chatId).at(-1)).toBe('That is all.'))
  expect(textsIn(telegram, chatId).length).toBeLessThan(25)
  expect(textsIn(telegram, CHANNEL)).toEqual([])
})

test('a flood from one person, in several chats, leaves room for whoever has hardly written', async () => {
  page.model.setScript([{ text: 'Five.' }])
  for (let round = 0; round < 100; round++) sayInAll(`Flood ${round}`)
  for (const chatId of ['501', '502', '503'])
    for (let count = 0; count < 250; count++) telegram.say(`Flood ${count}`, { chatId })
  telegram.say('What does tea cost?', { chatId: '504' })
  await page.soon(() => expect(textsIn(telegram, '504')).toEqual(['Five.']))
})
