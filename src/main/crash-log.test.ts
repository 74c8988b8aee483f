/*
 * Writes entries with recordCrash into a temporary home directory and reads them back from the
 * disk, so that the shortening and masking of a payload is checked in the line that is really
 * written. Each test gets a new home, on which `record` relies: it reads the first file it finds.
 * The last test starts a process of its own, since it is about a host whose output is closed.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getCrashLogDir, recordCrash } from './crash-log.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'zenthari-crash-log-'))
  // homedir() follows HOME on POSIX systems and USERPROFILE on Windows. getDataDir asks it at each
  // call, so the change takes effect although the module is loaded already.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  vi.stubEnv('USERPROFILE', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
  rmSync(home, { recursive: true })
})

function record(payload?: unknown) {
  recordCrash('test', payload)
  // In a new home, one entry makes one file with one line, so its whole text is valid JSON. After
  // a second call on the same day it would have two lines and could not be parsed.
  const [file = ''] = readdirSync(getCrashLogDir())
  return JSON.parse(readFileSync(join(getCrashLogDir(), file), 'utf8').trimEnd())
}

const nested = (depth: number): unknown => (depth === 0 ? 'deep' : { in: nested(depth - 1) })
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)
/**
 * Made once and shared, because the expected entry is compared with the stacks of these very
 * errors.
 */
const outer = new Error('outer', { cause: new TypeError('inner') })
const cyclic: Record<string, unknown> = {}
cyclic.self = cyclic

test.each<[string, unknown, unknown]>([
  ['null stays', null, null],
  [
    'an error brings its causes',
    { error: outer },
    {
      error: {
        name: 'Error',
        message: 'outer',
        stack: outer.stack,
        cause: { name: 'TypeError', message: 'inner', stack: (outer.cause as Error).stack },
      },
    },
  ],
  ['the fifth level is cut', nested(6), { in: { in: { in: { in: { in: '[max-depth-exceeded]' } } } } }],
  ['so a cycle ends', cyclic, { self: { self: { self: { self: { self: '[max-depth-exceeded]' } } } } }],
  ['a long list keeps its beginning', numbers(120), numbers(50)],
  [
    'a large object keeps its first fields',
    Object.fromEntries(numbers(100).map((key) => [`k${key}`, key])),
    Object.fromEntries(numbers(80).map((key) => [`k${key}`, key])),
  ],
  [
    'a long payload is replaced by its beginning',
    'x'.repeat(25_000),
    { truncated: true, totalChars: 25_002, preview: `"${'x'.repeat(19_999)}` },
  ],
  [
    'credentials are masked, counts of tokens are not',
    { headers: { Authorization: 'Bearer abc' }, apiKey: 'sk-1', refresh_token: 'r', maxTokens: 5, big: 9n },
    {
      headers: { Authorization: '[masked]' },
      apiKey: '[masked]',
      refresh_token: '[masked]',
      maxTokens: 5,
      big: '9',
    },
  ],
])('%s', (_name, payload, written) => {
  expect(record(payload).payload).toEqual(written)
})

test('an entry names its time and place, and goes into the file of its day in UTC', () => {
  vi.useFakeTimers({ now: new Date('2026-01-31T23:59:59.500Z'), toFake: ['Date'] })
  // Called without a payload, which stays undefined until JSON.stringify leaves the field out.
  // Hence none is expected here.
  expect(record()).toEqual({
    timestamp: '2026-01-31T23:59:59.500Z',
    event: 'test',
    pid: process.pid,
    ppid: process.ppid,
    appVersion: expect.stringMatching(/^\d+\.\d+\.\d+/),
    platform: process.platform,
    osRelease: expect.any(String),
    versions: {
      desktop: expect.any(String),
      node: process.versions.node,
      browser: expect.any(String),
      v8: process.versions.v8,
    },
  })
  // Half a second later, the first ten characters of the timestamp name another day. `record`
  // would return the entry of the first day again, so recordCrash is called directly.
  vi.setSystemTime(new Date('2026-02-01T00:00:00.000Z'))
  recordCrash('next day')
  expect(readdirSync(getCrashLogDir())).toEqual(['crash-2026-01-31.log', 'crash-2026-02-01.log'])
})

test('output that nobody reads any more is no failure', async () => {
  // Writes into the closed output every 10 ms. If such an error counted as an uncaught exception,
  // its handler would write once more and record a crash, and the log folder would exist.
  const program = `
    const { recordUnhandledFailures } = await import(${JSON.stringify(new URL('./crash-log.ts', import.meta.url).href)})
    recordUnhandledFailures()
    setInterval(() => console.error('x'), 10)
    setTimeout(() => process.exit(7), 500)`
  const child = spawn(process.execPath, ['--input-type=module', '-e', program], { stdio: 'pipe' })
  child.stdout.destroy()
  child.stderr.destroy()
  // Ends the child when the test fails before the program's own timer does.
  onTestFinished(() => void child.kill('SIGKILL'))
  // The event brings the exit code and the signal: 7 comes from the program's own timer, so it was
  // neither ended by an error nor killed.
  expect(await once(child, 'exit')).toEqual([7, null])
  // The child inherits the changed environment, so its log would be in this test's home.
  expect(existsSync(getCrashLogDir())).toBe(false)
})
