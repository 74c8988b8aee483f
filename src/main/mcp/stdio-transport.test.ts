/*
 * Lets real child processes print to a StdioTransport and checks what comes of it: messages, error
 * answers in their place, or text that `describe()` repeats. The cases about answers gather
 * messages until `onclose`, so their scripts have to end by themselves.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test as testAnywhere } from 'vitest'
import { SOON } from '#tests/support/soon.ts'
import { StdioTransport } from './stdio-transport.ts'

/** Most programs of these tests are scripts for `sh`. */
const test = testAnywhere.runIf(process.platform !== 'win32')

testAnywhere('a program that ends closes the connection, and tells its exit code', async () => {
  const program = { command: process.execPath, args: ['-e', 'process.exitCode = 3'], env: process.env }
  const transport = new StdioTransport(program)
  const closed = new Promise<void>((resolve) => {
    transport.onclose = resolve
  })
  await transport.start()
  await closed
  expect(transport.describe()).toContain('ended with exit code 3')
})

test('of a program that prints megabytes in one line only the first letters stay in memory', async () => {
  // Only contexts created after the flag is set get `gc`, so it is taken from a new one.
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc')
  collect()
  const before = process.memoryUsage().heapUsed
  // 50 MB in one line pass the limit of 32 MB, `echo` ends that line, and `cat` keeps the program
  // running until its input is closed.
  const line = 'head -c 50000000 /dev/zero | tr "\\0" x; echo; cat'
  const transport = new StdioTransport({ command: 'sh', args: ['-c', line], env: process.env })
  onTestFinished(() => transport.close())
  transport.onmessage = () => undefined
  await transport.start()
  // The command alone is far shorter than 500 letters, so this waits until the long line was cut
  // and kept.
  await expect.poll(() => transport.describe().length, SOON).toBeGreaterThan(500)
  collect()
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(25_000_000)
  expect(transport.describe().length).toBeLessThan(1000)
})

// `undefined` stands for no message: the last line has an id, but no method, result or error.
test.each([
  ['{"jsonrpc":"2.0","id":1,"result":{"a":1},"error":null}', { result: { a: 1 } }],
  ['{"id":1,"result":null}', { result: {} }],
  [
    '{"id":1,"result":null,"error":{"code":"E_KEY","message":"No key"}}',
    { error: { code: -32000, message: 'No key' } },
  ],
  ['{"id":1,"level":"info"}', undefined],
])('the answer %s', async (line, answer) => {
  expect(await messagesOf(`echo '${line}'; exit`)).toEqual(
    answer ? [{ jsonrpc: '2.0', id: 1, ...answer }] : [],
  )
})

const print = (length: number, text: string) => `yes '${text}' | tr -d '\\n' | head -c ${length}`
// The nested id 7 must not be taken for the message's own id 1, which stands last in one case and
// first in the other. The second line is only 3 MB long, but holds 1.5 million values.
test.each([
  [
    'has too many letters',
    `printf '{"result":{"id":7,"a":"'; ${print(40_000_000, 'x')}; printf '"},"id":1}\n'`,
  ],
  [
    'has too many values',
    `printf '{"id":1,"result":{"id":7,"a":['; ${print(3_000_000, '0,')}; printf '0]}}\n'`,
  ],
])('an answer that %s is refused at once', async (_name, script) => {
  const error = { code: -32000, message: expect.stringContaining('more than 32 MB') }
  expect(await messagesOf(script)).toEqual([{ jsonrpc: '2.0', id: 1, error }])
})

async function messagesOf(script: string): Promise<object[]> {
  const transport = new StdioTransport({ command: 'sh', args: ['-c', script], env: process.env })
  const messages: object[] = []
  transport.onmessage = (message) => messages.push(message)
  const closed = new Promise<void>((resolve) => {
    transport.onclose = resolve
  })
  await transport.start()
  await closed
  return messages
}
