/** From a message on each platform to the whole answer there. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startDingTalk } from '#tests/peers/bots/dingtalk.ts'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import type { ChatPlatform } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom } from '#tests/peers/bots/wecom.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

const NAMES = ['Feishu', 'DingTalk', 'WeCom', 'Telegram', 'Discord', 'WhatsApp']
let peers: ChatPlatform[]
let page: BotPage
beforeAll(async () => {
  peers = await Promise.all([
    startFeishu(),
    startDingTalk({ streams: true }),
    startWeCom(),
    startTelegram(),
    startDiscord(),
    startWhatsApp(),
  ])
  page = await openBotPage(...peers)
})
afterAll(() => page.close())

const LINES = Array.from({ length: 400 }, (_, line) => `${line}: 订单 is on its way.`)

test.each(NAMES)('%s: three deliveries of a message get one answer, whole and in order', async (name) => {
  const peer = peers[NAMES.indexOf(name)]
  if (!peer) throw new Error('There is no such platform.')
  const text = `I have looked.\n${LINES.join('\n')}`
  page.model.setScript((request) =>
    JSON.stringify(request.body).includes('"role":"tool"') ? [{ text }] : [{ tool: 'LS' }],
  )
  const messageId = peer.say('Where are my orders?', { picture: name !== 'WeCom' })
  for (let times = 0; times < 2; times++) peer.say('Where are my orders?', { messageId })
  const shown = () => peer.sent.map((sent) => sent.text).join('\n')
  await page.soon(() => expect(shown()).toBe(text))
  expect(
    page.model.requests.filter(({ body }) => !JSON.stringify(body).includes('"role":"tool"')),
  ).toHaveLength(NAMES.indexOf(name) + 1)
})
