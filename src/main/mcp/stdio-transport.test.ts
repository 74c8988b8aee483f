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
