/*
 * Checks that a model server receives exactly the body that was meant, although unchanged parts of
 * it are not sent to the host again. The first tests send conversations through whole providers
 * and compare or search what has reached the scripted server; the later ones drive a body writer
 * by hand, through write and then arrived. They share one page, so an answer is scripted before
 * each request, and the newest recorded request is the one examined.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelPage, modelSays, openModelPage, userSays } from '#tests/support/model-page.ts'
import type { UnifiedMessage } from './messages.ts'
import type { ProviderType } from './provider.ts'
import { type BodyPiece, createBodyWriter } from './request-body.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

/**
 * Letters of several bytes, quotes and line breaks make the length in bytes differ from that in
 * characters, so a position counted in characters would garble the joined body.
 */
const round = (id: string): UnifiedMessage[] => [
  modelSays([{ type: 'tool_use', id, name: 'Read', input: { path: `漢字 🙂 ${id}` } }]),
  userSays([{ type: 'tool_result', toolUseId: id, content: `"${id}"\n`.repeat(300) }]),
]

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: however a conversation has changed since the last request, the server gets all of it',
  async (type) => {
    const { createProvider } = await import('./registry.ts')
    const tools = [{ name: 'Read', description: 'Reads a file', inputSchema: { type: 'object' } }]
    const baseUrl = type === 'anthropic' ? page.model.address : `${page.model.address}/v1`
    const config = { type, apiKey: 'key', model: 'model', baseUrl, systemPrompt: 'Be brief.' }
    const [begun, first, second] = [userSays('Grüße'), round('one'), round('two')]
    // The order matters, as each conversation is written against what an earlier one has left. The
    // emoji text has 450,000 UTF-16 units, more than twice LONGEST_PIECE.
    const conversations = [
      [begun],
      [begun, ...first],
      [begun, ...first, ...second],
      [begun, ...first, ...second],
      // Too long for one piece, and a cut may fall within an emoji.
      [begun, ...first, ...second, modelSays('x🙂'.repeat(150_000)), userSays('And now?')],
      // The conversation was summed up.
      [userSays('Grüße, in short'), ...second],
      [userSays('Another one')],
    ]
    // Without a request_debug event the meant body stays empty, and parsing it throws, so a
    // missing event cannot pass unnoticed.
    const ask = async (run: ReturnType<typeof createProvider>, messages: UnifiedMessage[]) => {
      page.model.setScript([{ text: 'Yes' }])
      let meant = ''
      for await (const event of run.sendMessage(messages, tools, config)) {
        expect(event.type).not.toBe('error')
        if (event.type === 'request_debug') meant = event.debugInfo.body ?? ''
      }
      expect(page.model.requests.at(-1)?.body).toEqual(JSON.parse(meant))
    }
    const run = createProvider(config)
    for (const messages of conversations) {
      await ask(run, messages)
      // The body of another run builds on the one that this run has left with the host.
      await ask(createProvider(config), messages)
    }
  },
)

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: half an emoji, which a server would refuse, does not reach it',
  async (type) => {
    // The path is a real lone surrogate and has to be replaced; the text only spells one out after
    // a backslash and has to stay.
    const input = { path: '\ud83d', text: '\\ud83d 🙂' }
    page.model.setScript([{ text: 'Yes' }])
    await page.ask(type, {
      messages: [
        userSays('\ude42 🙂'),
        modelSays([{ type: 'tool_use', id: 'a', name: 'Read', input }]),
        userSays([{ type: 'tool_result', toolUseId: 'a', content: 'cut 🙂\ud83d' }]),
      ],
    })
    const sent = JSON.stringify(page.model.requests.at(-1)?.body)
    expect(sent).toContain('"\ufffd 🙂"')
    expect(sent).toContain('"cut 🙂\ufffd"')
    // Two of the formats send the input of a call as JSON within the JSON, with more backslashes.
    expect(sent.replaceAll('\\', '')).toContain('{"path":"\ufffd","text":"ud83d 🙂"}')
  },
)

const lengthOf = (pieces: Iterable<BodyPiece>) =>
  [...pieces].reduce((sum, { body }) => sum + body.byteLength, 0)

test('the host gets only what is new, and all of it again when it has forgotten the rest', async () => {
  const { ipcStreamRequest } = await import('./stream-request.ts')
  const long = 'x'.repeat(100_000)
  const writeBody = createBodyWriter()
  // Even an empty list of tools lets a later body build on this one; without the field, arrived
  // would keep nothing.
  const write = (...said: string[]) =>
    writeBody({
      messages: said.map((content) => ({ role: 'user', content })),
      model: 'model',
      stream: true,
      tools: [],
    })

  const first = write(long)
  // Reading the pieces is what runs the generator; unread, it would leave arrived nothing to
  // record.
  expect(lengthOf(first.write('never sent'))).toBeGreaterThan(100_000)
  first.arrived()
  const second = write(long, 'new')
  const url = `${page.model.address}/v1/chat/completions`
  const send = () => ipcStreamRequest({ url, method: 'POST', headers: {}, body: second }).next()
  await expect(send()).rejects.toThrow('not known any more')
  page.model.setScript([{ text: 'Yes' }])
  // The failed attempt has already taken the base out of the run, so the same body is now written
  // whole.
  await send()
  expect(page.model.requests.at(-1)?.body).toEqual(second.value)
  second.arrived()
  // Only the entry for "newer" is added, some 34 bytes with its comma; both earlier messages and
  // the closing part are reused.
  expect(lengthOf(write(long, 'new', 'newer').write('third'))).toBeLessThan(100)
})

test('a request without tools, which the host does not keep, is sent whole when it is made again', () => {
  const writeBody = createBodyWriter()
  const first = writeBody({ messages: [{ role: 'user', content: 'Hello' }] })
  const [sent] = first.write('first')
  first.arrived()
  expect([...first.write('again')]).toEqual([{ ...sent, requestId: 'again' }])
})
