/*
 * Puts `hostFetch` to work against real Node HTTP servers, so that streaming, cutting into pieces
 * and hanging up happen as on a network. A test starts its server, has `close` called when it
 * finishes, pass or fail, and then looks at what comes through the body. Some answers must arrive
 * unchanged, some mended or with an error event added. Where a server waits in vain for its
 * connection to close, the test runs into its timeout.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { expect, onTestFinished, test } from 'vitest'
import { listen } from '#tests/support/listen.ts'
import { hostFetch } from './host-fetch.ts'

// Lines alone end no event: `data: x\n` repeated never has an empty line, so the size goes on
// growing as for plain JSON.
test.each([
  ['an answer', 'application/json', ' '],
  ['an event', 'text/event-stream', 'data: x\n'],
])('%s without an end is given up', async (_name, type, text) => {
  const piece = Buffer.alloc(1024 * 1024, text)
  const server = createServer(async (_request, response) => {
    response.writeHead(200, { 'Content-Type': type })
    while (!response.destroyed) if (!response.write(piece)) await once(response, 'drain').catch(() => null)
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const { body } = await hostFetch(address)
  // The headers have come long before the limit is passed, so the failure shows only on reading.
  const read = async () => {
    for await (const _piece of body ?? []);
  }
  await expect(read()).rejects.toThrow('more than 32 MB')
})

// 20 characters 200,000 times, plus `data: `, make 4,000,006 in a single line without an end. As a
// stream, it is held back until the body is over.
test.each(['application/json', 'text/event-stream'])('a large table comes through as %s', async (type) => {
  const table = `data: ${'4711,Ada,London,,ok;'.repeat(200_000)}`
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'Content-Type': type }).end(table)
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  expect((await (await hostFetch(address)).text()).length).toBe(table.length)
})

// 40 events of 1 MiB and 4 bytes make 41,943,200 bytes, more than one message may have. They pass
// only because the count starts anew at an empty line.
test('a stream may go on for as long as its events end, wherever they are cut', async () => {
  const event = Buffer.alloc(1024 * 1024, 'data: x\r\n')
  const server = createServer(async (_request, response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    for (let sent = 0; sent < 40; sent++) {
      response.write(event)
      response.write('\r\n\r')
      // Lets `\r\n\r` leave before the last `\n`, so that the empty line is found only with the
      // two bytes kept from the piece before.
      await new Promise((resolve) => setImmediate(resolve))
      response.write('\n')
    }
    response.end()
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const response = await hostFetch(address)
  expect((await response.arrayBuffer()).byteLength).toBe(40 * (event.length + 4))
})

test.each([
  ['ends', 'data: {}\n\n', true],
  ['ends within an event', 'data: {"jso', true],
  ['can be taken up again', 'id: 1\ndata:\n\n', false],
])('a stream that %s without the answer asked for', async (_name, text, isOver) => {
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' }).end(text)
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const response = await hostFetch(address, { method: 'POST', body: '{"id":7}' })
  // The line breaks in front close an event that was cut off, as after `{"jso`.
  const failure = expect.stringMatching(/\n\ndata: .*"id":7,"error":.*before it had answered"\}\}\n\n$/)
  expect(await response.text()).toEqual(isOver ? failure : text)
})

test.each([
  ['application/json', (answer: string) => answer],
  ['text/event-stream', (answer: string) => `event: message\ndata: ${answer}\n\n`],
])('an answer as %s that names an empty error is one without', async (type, wrap) => {
  // The null within `result` must stay; only the outer one goes.
  const answer = { jsonrpc: '2.0', id: 7, result: { error: null, text: '漢' } }
  const bytes = Buffer.from(wrap(JSON.stringify({ ...answer, error: null })))
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'Content-Type': type }).write(bytes.subarray(0, -15))
    setTimeout(() => response.end(bytes.subarray(-15)), 20)
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const response = await hostFetch(address, { method: 'POST', body: '{"id":7}' })
  // The stream has no ids, so an error event still follows the answer.
  expect((await response.text()).startsWith(wrap(JSON.stringify(answer)))).toBe(true)
})

test('who turns away from an answer before its first piece leaves no connection open', async () => {
  const left = Promise.withResolvers()
  const server = createServer((_request, response) => response.on('close', left.resolve).write('x'))
  const { address, close } = await listen(server)
  onTestFinished(close)
  await (await hostFetch(address)).body?.cancel()
  await left.promise
})

// Nothing at all is no valid Brotli. Status 200 takes the way of a message, 202 that of answers
// without a body.
test.each([200, 202])('an empty answer with status %i may call itself compressed', async (status) => {
  const server = createServer((_request, response) => {
    response.writeHead(status, { 'Content-Encoding': 'br' }).end()
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  expect(await (await hostFetch(address)).text()).toBe('')
})

test('an answer without an end that nobody reads is hung up on', async () => {
  const left = Promise.withResolvers()
  const server = createServer((_request, response) => {
    // 1,000,000 bytes are more than the 65,536 that are read of an unwanted body.
    response.on('close', left.resolve).writeHead(202).write(Buffer.alloc(1_000_000))
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  await hostFetch(address)
  await left.promise
})
