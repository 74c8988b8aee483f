/** The checks before a change lands, side by side: together they take as long as the longest of them. */
import { spawn } from 'node:child_process'
import { text } from 'node:stream/consumers'

const CHECKS = ['biome check .', 'tsc', 'tsc -p src/main', 'tsc -p src/renderer', 'knip']

// As in the terminal itself, which the programs do not see.
const env = { ...process.env, ...(process.stdout.hasColors?.() && { FORCE_COLOR: '1' }) }

await Promise.all(CHECKS.map(check))

/** Printed when it ends, so that no two outputs mix. */
async function check(command: string) {
  const started = performance.now()
  // npm has put the programs on the PATH. On Windows they are batch files, which only the shell can run.
  const child = spawn(`${command} 2>&1`, { shell: true, env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = new Promise((resolve) => child.once('close', resolve))
  const output = await text(child.stdout)
  const isPassed = (await ended) === 0
  const seconds = ((performance.now() - started) / 1000).toFixed(1)
  console.log(`${isPassed ? '✓' : '✗'} ${command} (${seconds} s)`)
  if (isPassed) return
  console.log(output)
  process.exitCode = 1
}
