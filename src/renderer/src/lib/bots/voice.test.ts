/** What people say in the chats of each platform that hands out its recordings. */
import { createServer } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startDiscord } from '#tests/peers/bots/discord.ts'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { type ChatPlatform, VOICE } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'

const names = ['Feishu', 'Telegram', 'Discord', 'WhatsApp']
let peers: ChatPlatform[]
let page: BotPage
let service: OpenServer
/** What the speech service has been sent, and what it answers. */
let form = Buffer.alloc(0)
let answer: [status: number, json: object] = [200, {}]

beforeAll(async () => {
  peers = await Promise.all([startFeishu(), startTelegram(), startDiscord(), startWhatsApp()])
  page = await openBotPage(...peers)
  service = await listen(
    createServer(async (request, response) => {
      form = await buffer(request)
      const [status, json] = request.url === '/v1/audio/transcriptions' ? answer : [404, {}]
      response.writeHead(status).end(JSON.stringify(json))
    }),
  )
  const { providers } = page.parts.useProviderStore.getState()
  const speech = { ...providers[0], id: 'speech', baseUrl: service.address } as (typeof providers)[0]
  page.parts.useProviderStore.setState({ providers: [...providers, speech] })
  // Node has no `OfflineAudioContext`. That of the window is tried in a browser.
  const sound = { length: 2, numberOfChannels: 1, sampleRate: 16_000, getChannelData: () => [-1, 2] }
  vi.stubGlobal(
    'OfflineAudioContext',
    class {
      decodeAudioData = async () => sound
    },
  )
})
afterAll(async () => {
  vi.unstubAllGlobals()
  await service.close()
  await page.close()
})

const choose = (activeSpeechProviderId: string | null) =>
  page.parts.useProviderStore.setState({ activeSpeechProviderId, activeSpeechModelId: 'whisper' } as never)
beforeEach(() => choose('speech'))
const asked = () => JSON.stringify(page.model.requests.at(-1)?.body)

test.each(names.map((name, index) => [name, index] as const))(
  '%s: what somebody says is answered, and when it cannot be understood, he is told why',
  async (_name, index) => {
    const peer = peers[index] as ChatPlatform
    const hears = async (expected: unknown) => {
      const before = peer.sent.length
      peer.say('', { voice: true })
      await page.soon(() => expect(peer.sent.slice(before).map(({ text }) => text)).toEqual([expected]))
    }
    choose(null)
    await hears(expect.stringMatching(/\nI cannot listen to voice messages here\. Please write to me\.$/))
    choose('speech')
    answer = [200, { text: 'Is it $& late?' }]
    page.model.setScript([{ text: 'It is not.' }])
    await hears('It is not.')
    expect(asked()).toContain('"Is it $& late?"')
    const text = form.toString('latin1')
    expect(text).toMatch(/filename="audio\.wav".*name="model"\r\n\r\nwhisper\r\n/s)
    const wave = text.slice(text.indexOf('RIFF'))
    expect(wave.slice(0, 48)).toBe(
      'RIFF(\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x80>\0\0\0}\0\0\x02\0\x10\0data\x04\0\0\0\0\x80\xff\x7f',
    )
    answer = [503, { error: 'key sk-1' }]
    await hears('语音转写失败：HTTP 503\nThe voice message could not be understood.')
  },
)

test('what was written beside a voice message that is not understood gets its answer', async () => {
  choose(null)
  const [, telegram] = peers as [ChatPlatform, ChatPlatform]
  page.model.setScript(() => [{ delay: 100 }, { text: 'On Friday.' }])
  const before = page.model.requests.length
  telegram.say('When does it come?', { chatId: '7' })
  await page.model.received(before + 1)
  telegram.say('', { chatId: '7', voice: true })
  await page.soon(() => expect(telegram.sent.at(-1)).toMatchObject({ chatId: '7', text: 'On Friday.' }))
  expect(asked()).toMatch(/When does it come\?.*an audio message that could not be understood/)
})

test('whoever writes below a voice message is not taken for somebody who cannot be heard', async () => {
  const [, telegram, , whatsApp] = peers as [ChatPlatform, ChatPlatform, ChatPlatform, ChatPlatform]
  answer = [200, { text: 'Two boxes, please' }]
  page.model.setScript([{ text: 'Gladly.' }])
  const says = async (peer: ChatPlatform, say: () => unknown) => {
    const before = peer.sent.length
    say()
    await page.soon(() => expect(peer.sent.length).toBe(before + 1))
  }
  await says(whatsApp, () => whatsApp.say('', { chatId: '8', voice: true }))
  await says(whatsApp, () => whatsApp.say('Or three', { chatId: '8', repliesTo: { from: 'Ada', text: '' } }))
  expect(asked()).toMatch(/> \[User sent an audio message\]\\n\\nOr three/)
  const message = {
    message_id: 9,
    date: Date.now() / 1000,
    chat: { id: 8, type: 'private' },
    from: { id: 8 },
  }
  const reply = { text: 'Or three', reply_to_message: { ...message, voice: { file_id: 'voice' } } }
  await says(telegram, () => telegram.sendBroken(JSON.stringify({ message: { ...message, ...reply } })))
  expect(asked()).toMatch(/> \[User sent an audio message\]\\n\\nOr three/)
})

test('recordings are fetched from their platform alone, and none fills the memory', async () => {
  const request = { pluginId: page.botIds[2] ?? '', messageId: '1', fileKey: `${service.address}/voice.ogg` }
  expect(await page.parts.ipcClient.invoke('PluginHost.downloadVoice', request)).toEqual({
    error: expect.stringContaining('is no server of the platform'),
  })
  const { toUpload } = await import('./voice-file.ts')
  const lastPage = VOICE.subarray(VOICE.lastIndexOf('OggS'))
  const record = (pages: number, channels: number) => {
    const file = Buffer.concat([VOICE, ...Array<Buffer>(pages).fill(lastPage)])
    file[37] = channels
    return toUpload(file.toString('base64'), 'audio/ogg')
  }
  // These last seven minutes, an hour and a half, and seven minutes in each of eight channels.
  expect([await record(3000, 1), await record(40_000, 1), await record(3000, 8)]).toEqual([
    expect.any(File),
    undefined,
    undefined,
  ])
})
