/** A screen that nobody sees, with a window manager, for tests of real windows. */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { endProcess } from './end-process.ts'

const run = promisify(execFile)

export interface Display {
  /** For the environment variable DISPLAY. */
  name: string
  /** Presses keys as the user would, such as "alt+F4". */
  press(keys: string): Promise<void>
  /** The windows that can be seen, by their titles. */
  windows(): Promise<string[]>
  close(): Promise<void>
}

export async function startDisplay(): Promise<Display> {
  // With `-displayfd`, Xvfb looks for a free number itself and writes it to this file descriptor.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = await once(server.stdio[3] as Readable, 'data')
  const name = `:${String(number).trim()}`
  const env = { ...process.env, DISPLAY: name }
  const manager = spawn('jwm', [], { env, stdio: 'ignore' })
  const xdotool = async (...args: string[]) => (await run('xdotool', args, { env })).stdout.trim()

  return {
    name,
    press: async (keys) => void (await xdotool('key', keys)),
    async windows() {
      // `xdotool search` fails when it finds no window.
      const ids = await xdotool('search', '--onlyvisible', '--name', '.').catch(() => '')
      const titles = ids.split('\n').map((id) => (id ? xdotool('getwindowname', id) : ''))
      // A window may close between the search and the question for its title.
      return (await Promise.allSettled(titles)).flatMap((title) =>
        title.status === 'fulfilled' && title.value ? [title.value] : [],
      )
    },
    async close() {
      await endProcess(manager)
      await endProcess(server)
    },
  }
}
