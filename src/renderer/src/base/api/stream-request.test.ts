import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { pageSocket } from '#tests/support/page-modules.ts'
import { createBodyWriter } from './request-body.ts'
import type { ServerSentEvent } from './server-sent-events.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

/** Calls `ipcStreamRequest` itself, since the wire formats leave out what they do not know. */
async function request(signal?: AbortSignal, onEvent?: (event: ServerSentEvent) => void) {
  const { ipcStreamRequest } = await import('./stream-request.ts')
  const events: ServerSentEvent[] = []
  const stream = ipcStreamRequest(
    {
      url: `${page.model.address}/v1/chat/completions?version=1&key=12345678`,
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'x-api-key': '12345678901234567890',
        'API-Key': '12345678',
      },
      body: createBodyWriter()({
        model: 'test',
        stream: true,
        messages: [{ role: 'user', content: 'Hello' }],
      }),
    },
    signal,
  )
  for await (const event of stream) {
    events.push(event)
    onEvent?.(event)
  }
  return events
}

test.each<[string, string, ServerSentEvent[]]>([
  [
    'a name and a value, with either line end',
    'event: a\r\ndata: 1\r\n\r\ndata: 2\n\n',
    [{ event: 'a', data: '1' }, { data: '2' }],
  ],
  [
    'one space behind the colon is dropped, not two',
    'data:1\n\ndata: 2\n\ndata:  3\n\n',
    [{ data: '1' }, { data: '2' }, { data: ' 3' }],
  ],
  ['two lines of data are one value', 'data: 1\ndata: 2\nid: 7\nretry: 9\n\n', [{ data: '1\n2' }]],
  [
    'comments and lone names are no events',
    ': keep-alive\n\nevent: ping\n\ndata\n\ndata: 1\n\n',
    [{ data: '1' }],
  ],
  ['the last of two names holds', 'event: a\nevent: b\ndata: 1\n\n', [{ event: 'b', data: '1' }]],
  [
    'the last event needs no blank line',
    'data: 1\n\nevent: a\ndata: 漢',
    [{ data: '1' }, { event: 'a', data: '漢' }],
  ],
  ['an empty answer', '\n\n\n', []],
])('events: %s', async (_name, raw, expected) => {
  for (const pieceBytes of [1, 1000]) {
    page.model.setScript([{ raw }, { pieceBytes }])
    expect(await request()).toEqual(expected)
  }
})

test('a refusal carries its request, the credentials masked', async () => {
  page.model.setScript([{ status: 429, body: { error: 'slow down' } }])
  await expect(request()).rejects.toMatchObject({
    name: 'ApiStreamError',
    status: 429,
    message: '{"error":"slow down"}',
    debugInfo: {
      url: `${page.model.address}/v1/chat/completions?version=1&key=****`,
      headers: { 'Content-Type': 'application/json', 'x-api-key': '1234****7890', 'API-Key': '****' },
      body: expect.stringContaining('Hello'),
    },
  })
})

test('a connection that breaks gives what had come, then an error', async () => {
  page.model.setScript([{ raw: 'data: 1\n\ndata: 2\n\n' }, { cutAt: 12 }])
  const seen: string[] = []
  await expect(request(undefined, ({ data }) => seen.push(data))).rejects.toThrow('The connection broke off')
  expect(seen).toEqual(['1'])
})

test('an answer ends in an error when the connection to the host breaks meanwhile', async () => {
  page.model.setScript([{ raw: 'data: first\n\n' }, { wait: 'forever' }])
  await expect(request(undefined, () => pageSocket?.close())).rejects.toThrow('was interrupted')
  await page.model.requests.at(-1)?.hungUp
})

test.each(['<!doctype html><title>Sign in</title>', '{"error":"no credit"}'])(
  'an answer that is no stream is an error: %s',
  async (raw) => {
    page.model.setScript([{ raw }])
    await expect(request()).rejects.toThrow(raw)
  },
)

test('stopping an answer ends the stream at once and hangs up on the model server', async () => {
  page.model.setScript([{ raw: 'data: first\n\ndata: sec' }, { wait: 'forever' }])
  const stop = new AbortController()
  const events = await request(stop.signal, () => stop.abort())
  expect(events[0]).toEqual({ data: 'first' })
  await page.model.requests.at(-1)?.hungUp
})

test('each piece arrives without the next one behind it', async () => {
  const pieces = Array.from({ length: 50 }, (_, index) => ({
    text: `piece ${index}.`,
    arrived: Promise.withResolvers<void>(),
  }))
  // A piece that is held back would never arrive: the server sends the next one only once this one is there.
  page.model.setScript(pieces.flatMap(({ text, arrived }) => [{ text }, { until: arrived.promise }]))
  await request(undefined, ({ data }) => pieces.find(({ text }) => data.includes(text))?.arrived.resolve())
})

test('an answer of 10 MB streams through', async () => {
  const text = '漢字 and text. '.repeat(2_000)
  page.model.setScript(Array.from({ length: 300 }, () => ({ text })))
  const chunks = (await request()).map(({ data }) => JSON.parse(data === '[DONE]' ? '{}' : data))
  const received = chunks.map(({ choices }) => choices?.[0]?.delta.content ?? '').join('')
  expect(received === text.repeat(300)).toBe(true)
})

test('an event without end is hung up before it fills the window', async () => {
  const raw = 'x'.repeat(1024 * 1024)
  page.model.setScript([...Array.from({ length: 65 }, () => ({ raw })), { wait: 'forever' }])
  await expect(request()).rejects.toThrow('grew without end')
  await page.model.requests.at(-1)?.hungUp
})

test('only the last request of the whole application is kept for showing', async () => {
  const { getLastDebugInfo, setLastDebugInfo } = await import('./request-debug.ts')
  const info = { url: '', method: 'POST', headers: {}, timestamp: 1 }
  setLastDebugInfo('first', info)
  setLastDebugInfo('second', info)
  expect([getLastDebugInfo('first'), getLastDebugInfo('second')]).toEqual([undefined, info])
})
