import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test } from 'vitest'
import { SOON } from '#tests/support/soon.ts'
import { StdioTransport } from './stdio-transport.ts'

test('of a program that prints megabytes in one line only the first letters stay in memory', async () => {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc')
  collect()
  const before = process.memoryUsage().heapUsed
  const line = 'head -c 50000000 /dev/zero | tr "\\0" x; echo; cat'
  const transport = new StdioTransport({ command: 'sh', args: ['-c', line], env: process.env })
  onTestFinished(() => transport.close())
  transport.onmessage = () => undefined
  await transport.start()
  await expect.poll(() => transport.describe().length, SOON).toBeGreaterThan(500)
  collect()
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(25_000_000)
  expect(transport.describe().length).toBeLessThan(1000)
})

test.each([
  ['{"jsonrpc":"2.0","id":1,"result":{"a":1},"error":null}', { result: { a: 1 } }],
  ['{"id":1,"result":null}', { result: {} }],
  [
    '{"id":1,"result":null,"error":{"code":"E_KEY","message":"No key"}}',
    { error: { code: -32000, message: 'No key' } },
  ],
  ['{"id":1,"level":"info"}', undefined],
])('the answer %s', async (line, answer) => {
  const transport = new StdioTransport({
    command: 'sh',
    args: ['-c', `echo '${line}'; exit`],
    env: process.env,
  })
  const messages: object[] = []
  transport.onmessage = (message) => messages.push(message)
  const closed = new Promise<void>((resolve) => {
    transport.onclose = resolve
  })
  await transport.start()
  await closed
  expect(messages).toEqual(answer ? [{ jsonrpc: '2.0', id: 1, ...answer }] : [])
})
