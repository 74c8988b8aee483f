/*
 * Sends real requests to a local HTTP server and checks when a failed one may be repeated, what is
 * refused, and how pictures are read. The server counts each request in `asked` and looks its path
 * up in `answers`, to which later tests add paths of their own. As the count is shared, tests
 * compare it with its value from before. The last tests part texts and need no server.
 */
import { createServer, type ServerResponse } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { listen, type OpenServer } from '#tests/support/listen.ts'
import { NotYet, unlessFailing } from './failures.ts'
import { readPictures } from './pictures.ts'
import { ask } from './request.ts'
import { countBytes, splitMarkdown, splitText } from './split-text.ts'

let server: OpenServer
let asked = 0
/**
 * '/silent' leaves the request open until the caller gives up. '/breaks-off' promises nine bytes,
 * sends four and cuts the connection.
 */
const answers: Record<string, (response: ServerResponse) => unknown> = {
  '/silent': () => undefined,
  '/hangs-up': (response) => response.destroy(),
  '/breaks-off': (response) =>
    response.writeHead(200, { 'content-length': 9 }).write('half', () => response.destroy()),
}
beforeAll(async () => {
  server = await listen(
    createServer((request, response) => {
      asked++
      // Answers only after the whole body was read, so a hang-up comes when the message has
      // already arrived.
      request.resume().on('end', () => answers[request.url ?? '']?.(response))
    }),
  )
})
afterAll(() => server.close())

test.each([
  ['nobody is there', true, 'http://127.0.0.1:1/'],
  ['the name is unknown', true, 'http://nowhere.invalid/'],
  ['there is no answer', false, '/silent'],
  ['the connection ends before the answer', false, '/hangs-up'],
  ['it ends within the answer', false, '/breaks-off'],
])('when %s, a message may be sent again: %s', async (_, mayRepeat, place) => {
  const url = place.startsWith('/') ? server.address + place : place
  const before = asked
  const post = await ask({ url, method: 'POST', json: { text: 'Hello' }, silenceMs: 300 }).catch(
    (error) => error,
  )
  expect(post).toBeInstanceOf(Error)
  // `NotYet` stands for a failure after which another attempt is allowed. For a POST that holds
  // only if the server never saw it; otherwise the chat might get the message twice.
  expect(post instanceof NotYet).toBe(mayRepeat)
  expect(asked - before).toBe(mayRepeat ? 0 : 1)
  // Reading something once more never does harm.
  expect(await ask({ url, silenceMs: 300 }).catch((error) => error)).toBeInstanceOf(NotYet)
})

test('a platform that is out of order is not asked for ever where there is another way', async () => {
  // The wrapper remembers the earlier failure, so both calls must go through the same `attempt`.
  const attempt = unlessFailing(() => ask({ url: `${server.address}/silent`, silenceMs: 100 }))
  expect(await attempt().catch((error) => error)).toBeInstanceOf(NotYet)
  expect(await attempt().catch((error) => error)).not.toBeInstanceOf(NotYet)
})

test('a message sets out on a connection of its own: at the end of a kept one nobody may be there', async () => {
  const known = new WeakSet<object>()
  answers['/once'] = (response) => {
    // A second request on a known socket gets no answer, like one on a kept connection whose other
    // end is gone. The POST succeeds only on a new socket.
    if (!response.socket || known.has(response.socket)) return
    known.add(response.socket)
    response.end('{}')
  }
  const url = `${server.address}/once`
  await ask({ url })
  expect(await ask({ url, method: 'POST', json: {}, silenceMs: 300 })).toMatchObject({ status: 200 })
})

test('whoever may not reach the own network does not, whatever a name meant a moment ago', async () => {
  // A name instead of the number, so that it has to be looked up. The first request shows that it
  // leads to the server.
  const url = `${server.address.replace('127.0.0.1', 'localhost')}/hangs-up`
  const before = asked
  await ask({ url }).catch(() => undefined)
  expect(asked).toBe(before + 1)
  await expect(ask({ url, onlyOutside: true })).rejects.toThrow('own network')
  // Unchanged: the request was refused before it reached the server.
  expect(asked).toBe(before + 1)
})

test('what a platform says in the place of a picture is none, and neither is more than a message may hold', async () => {
  // Two such pictures make 52 MiB, above the 50 that one message may hold. After the first, 24 are
  // left, so the second 'photo' fails; the refusal between them uses up nothing.
  const size = 26 * 1024 * 1024
  answers['/photo'] = (response) =>
    response.writeHead(200, { 'content-type': 'image/jpeg' }).end(Buffer.alloc(size))
  answers['/refusal'] = (response) =>
    response.writeHead(200, { 'content-type': 'application/json' }).end('{"errcode":40014}')
  const find = (name: string) => ({ url: `${server.address}/${name}` })
  const { images, notes } = await readPictures(['photo', 'refusal', 'photo'], find)
  expect(images.map(({ mediaType }) => mediaType)).toEqual(['image/jpeg'])
  expect(notes).toEqual(['refusal', 'photo'].map((key) => `[User sent an image but download failed: ${key}]`))
})

// Limits count bytes: 'a😀😀' has 1 + 4 + 4, so with 6 the first piece ends after five.
test.each([
  ['where a line ends', 'one two\nthree', 9, ['one two', 'three']],
  ['at a blank in a long line', 'one two three', 9, ['one two', 'three']],
  ['anywhere in a long word', 'abcdefghij', 4, ['abcd', 'efgh', 'ij']],
  ['never within a letter', 'a😀😀', 6, ['a😀', '😀']],
  ['and leaves out what is blank', `one\n${' '.repeat(9)}\ntwo`, 5, ['one', 'two']],
])('a text is parted %s', (_, text, most, pieces) => {
  expect(splitText(text, most, countBytes)).toEqual(pieces)
})

test('code that goes on in the next message is code in both', () => {
  const lines = Array.from({ length: 9 }, (_, line) => `__init__(${line})`)
  const pieces = splitMarkdown(`Here:\n\`\`\`python\n${lines.join('\n')}\n\`\`\`\nDone.`, 80)
  expect(pieces.every((piece) => piece.length <= 80)).toBe(true)
  // Both code pieces open and close their own fence; 'Done.' comes alone in the third.
  expect(pieces.map((piece) => piece.match(/```/g)?.length ?? 0)).toEqual([2, 2, 0])
  expect(pieces[1]).toMatch(/^```python\n__init__/)
  expect(pieces.join('\n').match(/__init__\(\d\)/g)).toEqual(lines)
})
