/*
 * Opens a line to a scripted server and moves a fake clock forward. While the server answers, the
 * line has to outlast five minutes; once it falls silent, the line must be gone within the limit
 * of the case, and requests still waiting must fail.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startScriptedSshServer } from '#tests/peers/ssh-server/scripted-ssh-server.ts'

afterEach(() => vi.useRealTimers())

const MINUTE = 60_000

/** Each case: what happens, and how long it may take until the line is given up. */
test.each([
  ['an answer is due', 45_000, (expectAnswer: () => void) => expectAnswer()],
  ['the machine has slept', 15_000, () => vi.setSystemTime(Date.now() + 60 * MINUTE)],
  ['the clock is set back', 15_000, () => vi.setSystemTime(Date.now() - 60 * MINUTE)],
  ['nobody asks for anything', 2 * MINUTE, () => undefined],
  ['an answer is due from behind a jump host', 45_000, (expectAnswer: () => void) => expectAnswer(), 2],
])('a line over which nothing comes any more is given up when %s', async (_when, limit, happen, hops = 1) => {
  const home = await mkdtemp(join(tmpdir(), 'zenthari-line-'))
  // `homedir` reads HOME, or USERPROFILE on Windows. Both must be set before the import below,
  // since `known-hosts.ts` works out its paths as it loads.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  const server = await startScriptedSshServer()
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    server.close()
    await rm(home, { recursive: true })
  })
  const { openLine } = await import('./line.ts')
  // `setTimeout` and the sockets stay real, so signing in goes on while the clock stands still.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const readSecrets = async () => ({ password: 'right', passphrase: '' })
  const account = { host: '127.0.0.1', port: server.port, username: 'maria' }
  const line = await openLine({
    accounts: Array(hops).fill({ ...account, authType: 'password', privateKeyPath: null, readSecrets }),
    keepAliveInterval: 60,
    signal: new AbortController().signal,
    onChangedKey: () => undefined,
  })
  let answered = Promise.resolve()
  const ask = line.client.unforwardIn.bind(line.client)
  // Notes when the reply to each such request arrives. The loop below waits for it, as otherwise
  // the fake clock would run ahead of the real network and a healthy server would seem silent.
  vi.spyOn(line.client, 'unforwardIn').mockImplementation((address, port, hear) => {
    const { promise, resolve } = Promise.withResolvers<void>()
    answered = promise
    return ask(address, port, (error) => {
      hear?.(error)
      resolve()
    })
  })
  // With a server that answers, the same event must not end the line.
  happen(line.expectAnswer)
  for (let passed = 0; passed < 5 * MINUTE; passed += 5000) {
    vi.advanceTimersByTime(5000)
    await answered
  }
  expect(line.gone.aborted).toBe(false)

  server.fallSilent()
  const refused = new Promise((resolve) => line.client.exec('true', resolve))
  happen(line.expectAnswer)
  // Asked before the clock moves, so that it has to settle through the silence itself.
  const certain = line.whenCertain()
  vi.advanceTimersByTime(limit)
  await certain
  expect(line.gone.reason).toMatchObject({ code: 'CONNECTION_LOST' })
  // Requests that were waiting fail, though the server has not closed its end.
  expect(await refused).toBeInstanceOf(Error)
})
