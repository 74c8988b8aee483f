/** The real host with a bot on each platform. The test takes the place of the page, and of the people in the chats. */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { PluginSessionTask, PluginState } from '#shared/services/bots.ts'
import { startDingTalk } from '#tests/peers/bots/dingtalk.ts'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import type { ChatPlatform } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom } from '#tests/peers/bots/wecom.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { SOON } from '#tests/support/soon.ts'

const platforms = [
  ['Feishu', startFeishu],
  ['DingTalk', startDingTalk],
  ['Telegram', startTelegram],
  ['Discord', startDiscord],
  ['WhatsApp', startWhatsApp],
  ['WeCom', startWeCom],
] as const

let app: Application
const peers: ChatPlatform[] = []
afterEach(async () => {
  await app.close()
  for (const peer of peers.splice(0)) await peer.close()
})

interface Running {
  id: string
  peer: ChatPlatform
  tasks: PluginSessionTask[]
  states: PluginState[]
}

async function startBots(...started: ChatPlatform[]): Promise<Running[]> {
  peers.push(...started)
  app = await startApplication({ env: Object.assign({}, ...started.map(({ env }) => env)) })
  const bots = await app.invoke('PluginHost.listPlugins')
  const running = started.map((peer) => {
    const id = bots.find(({ type }) => type === peer.type)?.id ?? ''
    return { id, peer, tasks: [], states: [] } as Running
  })
  const find = (pluginId: string) => running.find(({ id }) => id === pluginId)
  app.on('PluginHost.autoReplyTask', (task) => find(task.pluginId)?.tasks.push(task))
  app.on('PluginHost.pluginEvent', (state) => find(state.pluginId)?.states.push(state))
  app.on('PluginHost.stopAnswers', ({ requestId }) => app.send('PluginHost.answersStopped', { requestId }))
  for (const { id, peer } of running) {
    await app.invoke('PluginHost.updatePlugin', { id, patch: { enabled: true, config: peer.config } })
    expect(await app.invoke('PluginHost.startPlugin', id)).toEqual({ success: true })
    expect(await app.invoke('PluginHost.getStatus', id)).toMatchObject({ status: 'running' })
  }
  return running
}

const send = (pluginId: string, chatId: string, content: string) =>
  app.invoke('PluginHost.execPlugin', { pluginId, action: 'sendMessage', params: { chatId, content } })
const soon = (check: () => unknown) => vi.waitFor(check, SOON)

describe.each(platforms)('%s', (name, start) => {
  test('a message comes once, and its answer arrives whole and in order, also after the network was away', async () => {
    const [bot] = await startBots(await start())
    if (!bot) return
    const { id, peer, tasks, states } = bot
    const messageId = peer.say('How are the orders?')
    for (const _ of [1, 2]) peer.say('How are the orders?', { messageId })
    peer.say('And this one?', { picture: true })
    await soon(() => expect(tasks).toHaveLength(2))
    const [first, second] = tasks
    if (!first || !second) return
    expect(first).toMatchObject({ content: 'How are the orders?', chatType: 'p2p' })
    expect(second.images).toEqual([{ base64: expect.stringMatching(/^iVBOR/), mediaType: 'image/png' }])
    if (name !== 'WeCom') expect(second.content).toBe('And this one?')

    const long = Array.from({ length: 400 }, (_, line) => `Line ${line}: 订单 48113 is on its way.`).join(
      '\n',
    )
    await send(id, first.chatId, long)
    const whole = () => peer.sent.map(({ text }) => text).join('\n')
    expect(whole()).toBe(long)

    await peer.goAway()
    await soon(() =>
      expect(states.at(-1)).toMatchObject({ status: 'connecting', reason: expect.any(String) }),
    )
    peer.sent.length = 0
    const answers = ['one', 'two', 'three'].map((text) => send(id, first.chatId, text))
    await sleep(500)
    await peer.comeBack()
    await Promise.all(answers)
    expect(whole()).toBe('one\ntwo\nthree')
    await soon(() => expect(states.at(-1)).toMatchObject({ status: 'running' }))
    peer.say('Still there?')
    await soon(() => expect(tasks.at(-1)?.content).toBe('Still there?'))

    peer.withdraw()
    await send(id, first.chatId, 'Too late').catch(() => undefined)
    await soon(() =>
      expect(states.at(-1)).toMatchObject({ status: 'error', reason: expect.stringMatching(/auth|token/i) }),
    )
    expect(await app.invoke('PluginHost.startPlugin', id)).toMatchObject({
      success: false,
      error: states.at(-1)?.reason,
    })
    expect(app.log() + JSON.stringify(states)).not.toContain('geheim')
  }, 60_000)
})
