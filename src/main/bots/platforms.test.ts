/** What every platform has to do, each over its own protocol. */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startDingTalk } from '#tests/peers/bots/dingtalk.ts'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { network } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom } from '#tests/peers/bots/wecom.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { startProxy } from '#tests/peers/proxy/proxy.ts'
import { startSocksProxy } from '#tests/peers/proxy/socks-proxy.ts'
import { soon, startBots } from '#tests/support/bots.ts'

/**
 * The names are more than titles: the first test compares them with 'WeCom', which behaves
 * differently with pictures and files.
 */
const PLATFORMS = [
  ['Feishu', startFeishu],
  ['DingTalk', startDingTalk],
  ['Telegram', startTelegram],
  ['Discord', startDiscord],
  ['WhatsApp', startWhatsApp],
  ['WeCom', startWeCom],
] as const

test.each(PLATFORMS)(
  '%s: a message comes once, and its answer whole and in order, also after the network was away',
  async (name, start) => {
    const peer = await start()
    peer.beBusy()
    const { app, bots } = await startBots([peer])
    const { tasks, states, send, runs, id } = bots[0]
    try {
      const messageId = peer.say('How are the orders?')
      // The same id arrives three times in all. Together with the picture that makes four messages
      // and just two tasks, so the repeats have to be dropped.
      for (const _ of [1, 2]) peer.say('How are the orders?', { messageId })
      peer.say('And this one?', { picture: true })
      await soon(() => expect(tasks).toHaveLength(2))
      // The chat id comes from what the bot heard, and every answer below is sent to it.
      const [{ chatId }, second] = tasks as [(typeof tasks)[0], (typeof tasks)[0]]
      expect(tasks[0]).toMatchObject({ content: 'How are the orders?', chatType: 'p2p' })
      expect(second.images).toEqual([{ base64: expect.stringMatching(/^iVBOR/), mediaType: 'image/png' }])
      // WeCom sends pictures without a text.
      expect(second.content).toBe(name === 'WeCom' ? '[User sent an image]' : 'And this one?')
      // The bot does not get the file, but its agent knows of it.
      peer.say('Summarise this', { file: '报价单.pdf' })
      const seen = name === 'WeCom' ? 'Summarise this' : expect.stringContaining('报价单.pdf')
      await soon(() => expect(tasks[2]).toMatchObject({ content: seen }))
      expect(tasks[2]?.images ?? []).toEqual([])

      // 400 lines make 13,489 characters. Since `whole` joins the pieces with a line break, the
      // comparison holds only if the text is parted at line ends and no line is lost, doubled or
      // moved.
      const long = Array.from({ length: 400 }, (_, line) => `Line ${line}: 订单 48113 is on its way.`).join(
        '\n',
      )
      peer.beBusy()
      await send(chatId, long)
      // Reads `peer.sent` anew at each call, so it also serves after the list has been emptied
      // below.
      const whole = () => peer.sent.map(({ text }) => text).join('\n')
      expect(whole()).toBe(long)

      await peer.goAway()
      // Waits until the bot itself has noticed the loss. Otherwise the next answers could set out
      // while it still counts as connected.
      await soon(() =>
        expect(states.at(-1)).toMatchObject({ status: 'connecting', reason: expect.any(String) }),
      )
      // Empties the peer's own array in place; the peer goes on adding to the same one.
      peer.sent.length = 0
      // Not awaited here, because these cannot arrive before the platform is back. All three are
      // under way at once, and still have to arrive in the order in which they were sent.
      const answers = ['one', 'two', 'three'].map((text) => send(chatId, text))
      // Leaves time for attempts to fail while nobody can be reached.
      await sleep(500)
      await peer.comeBack()
      await Promise.all(answers)
      expect(whole()).toBe('one\ntwo\nthree')
      await runs()
      peer.say('Still there?')
      await soon(() => expect(tasks.at(-1)?.content).toBe('Still there?'))

      peer.withdraw()
      // Whether this call fails does not matter. The state must then turn to 'error', and not to
      // 'connecting' as after a lost network.
      await send(chatId, 'Too late').catch(() => undefined)
      const reason = expect.stringMatching(/auth failed|does not accept/)
      await soon(() => expect(states.at(-1)).toMatchObject({ status: 'error', reason }))
      // Starting the bot by hand has to fail for the same reason, and hand it to the caller.
      expect(await app.invoke('PluginHost.startPlugin', id)).toMatchObject({ success: false, error: reason })
      expect(app.log() + JSON.stringify(states)).not.toContain('geheim')
    } finally {
      await app.close()
      await peer.close()
    }
  },
)

test.each([
  ['HTTP', () => startProxy({ password: 'password' })],
  ['SOCKS', startSocksProxy],
])('where only a proxy leads outside, every bot hears and answers through it: %s', async (_, open) => {
  const proxy = await open()
  // `network` is shared by all peers, so the name is set before they start and put back once all
  // of them have.
  network.host = 'platform.test'
  const peers = await Promise.all(PLATFORMS.map(([, start]) => start()))
  network.host = '127.0.0.1'
  const { app, bots } = await startBots(peers, { env: { all_proxy: proxy.address } })
  try {
    await Promise.all(
      bots.map(async ({ peer, tasks, send }) => {
        peer.say('Hello', { picture: true })
        // An array in `toMatchObject` must match in length too: exactly one task with exactly one
        // picture.
        await soon(() => expect(tasks).toMatchObject([{ images: [{}] }]))
        await send(tasks[0]?.chatId ?? '', 'Here')
        expect(peer.sent).toMatchObject([{ text: 'Here' }])
      }),
    )
    // The bots' sockets go through the proxy, too: only there is the name of the platforms known.
    for (const { peer } of bots) expect(peer.listeners()).toBe(1)
  } finally {
    await Promise.all([app.close(), proxy.close(), ...peers.map((peer) => peer.close())])
  }
})
