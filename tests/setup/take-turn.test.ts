/*
 * Checks a queue between processes with real child processes, because a turn must also pass on
 * when its holder is killed. Each child imports the script, prints 'mine' once it has its turn and
 * ends it when something arrives on stdin. The test follows these lines: one child holds the turn,
 * two wait, and once the first is gone exactly one may follow.
 */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

const MODULE = fileURLToPath(new URL('../../scripts/take-turn.mjs', import.meta.url))

test.each(['ends its turn', 'is killed'])('two set-ups wait until the one before them %s', async (how) => {
  const folder = await mkdtemp(join(tmpdir(), 'set-up '))
  onTestFinished(() => rm(folder, { recursive: true }))
  const start = () => {
    const code = `const { takeTurn } = await import(process.argv[1])
      const endTurn = await takeTurn(process.argv[2])
      console.log('mine')
      process.stdin.once('data', endTurn)`
    const child = spawn(process.execPath, ['--input-type=module', '-e', code, MODULE, folder], {
      stdio: ['pipe', 'pipe', 'inherit'],
      env: { ...process.env, TMPDIR: folder },
    })
    onTestFinished(() => void child.kill('SIGKILL'))
    // Keeps the place in the output, so each call of says gives the next line, or undefined once
    // the output has ended.
    const lines = createInterface(child.stdout)[Symbol.asyncIterator]()
    return { child, says: async () => (await lines.next()).value }
  }
  const first = start()
  expect(await first.says()).toBe('mine')
  const others = [start(), start()]
  const waits = 'Another set-up is under way. Waiting for it…'
  expect(await Promise.all(others.map(({ says }) => says()))).toEqual([waits, waits])

  if (how === 'is killed') first.child.kill('SIGKILL')
  else first.child.stdin.write('end')
  const lines = others.map(async ({ child, says }) => ({ child, line: await says() }))
  const next = await Promise.race(lines)
  // False would mean that both waiting children got through within 300 ms although neither had
  // ended its turn.
  const isAlone = await Promise.race([Promise.all(lines).then(() => false), sleep(300, true)])
  expect([next.line, isAlone]).toEqual(['mine', true])
  next.child.kill('SIGKILL')
  expect((await Promise.all(lines)).map(({ line }) => line)).toEqual(['mine', 'mine'])
})
