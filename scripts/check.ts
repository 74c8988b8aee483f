/**
 * The checks before a change lands, side by side: together they take as long as the longest of them. What the linter says
 * comes first, and alone when it finds something: behind an import that it refuses, the compiler complains of files that
 * nobody has touched.
 */
import { spawn } from 'node:child_process'
import { text } from 'node:stream/consumers'

// The programs write into a pipe, so they have to be told that the terminal has colours.
const env = { ...process.env, ...(process.stdout.hasColors?.() && { FORCE_COLOR: '1' }) }

const lint = check('biome check .')
const others = ['tsc', 'tsc -p src/main', 'tsc -p src/renderer', 'knip'].map(check)
if (await tell(lint)) await Promise.all(others.map(tell))
else console.log('"npm run fix" formats, and mends what can be mended by itself.')
process.exit()

interface Check {
  command: string
  ended: Promise<{ isPassed: boolean; output: string; seconds: string }>
}

function check(command: string): Check {
  const started = performance.now()
  // npm has put the programs on the PATH. On Windows they are batch files, which only the shell can run.
  const child = spawn(`${command} 2>&1`, { shell: true, env, stdio: ['ignore', 'pipe', 'inherit'] })
  const closed = new Promise((resolve) => child.once('close', resolve))
  const end = async () => {
    const output = await text(child.stdout)
    const isPassed = (await closed) === 0
    return { isPassed, output, seconds: ((performance.now() - started) / 1000).toFixed(1) }
  }
  return { command, ended: end() }
}

/** A check is printed when it has ended, so that no two outputs mix. */
async function tell({ command, ended }: Check): Promise<boolean> {
  const { isPassed, output, seconds } = await ended
  console.log(`${isPassed ? '✓' : '✗'} ${command} (${seconds} s)`)
  if (isPassed) return true
  console.log(output)
  process.exitCode = 1
  return false
}
