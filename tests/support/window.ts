/**
 * The real application in its real window. The host starts the browser by a script that opens a debugging port, through
 * which the test looks into the page.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../resources/skills-shared/find-browser.mjs'
import { ENTRY } from './application.ts'

export interface WindowedApplication {
  process: ChildProcess
  /** All that the host has printed. */
  log(): string
  /** The page that the window shows now. After the browser was opened again, it is another one. */
  page(): Promise<Page>
  /** Resolves with the exit code. */
  ended: Promise<number | null>
}

export async function startInWindow(
  home: string,
  env: Record<string, string>,
  [command, ...args]: [string, ...string[]] = [process.execPath, ENTRY],
): Promise<WindowedApplication> {
  const browser = join(home, 'browser')
  await writeFile(browser, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`, {
    mode: 0o755,
  })
  const child = spawn(command, args, {
    env: { ...process.env, HOME: home, XDG_CONFIG_HOME: '', CHROMIUM_PATH: browser, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))

  const portFile = join(home, '.config', 'Zenthari', 'session-data', 'DevToolsActivePort')
  return {
    process: child,
    log: () => output,
    ended: once(child, 'exit').then(([code]) => code),
    async page() {
      const deadline = performance.now() + 60_000
      while (true) {
        try {
          return await findPage(portFile)
        } catch (error) {
          if (performance.now() > deadline) throw error
          await sleep(100)
        }
      }
    },
  }
}

/** Finds the page in the window's browser, and fails while that is still starting. */
async function findPage(portFile: string): Promise<Page> {
  const [port] = (await readFile(portFile, 'utf8')).split('\n')
  const connection = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = connection.contexts()[0]?.pages()[0]
  if (!page) throw new Error('The browser shows no page yet.')
  // Without a listener, playwright would answer the page's dialogs in place of the host.
  page.on('dialog', () => undefined)
  await page.waitForFunction(() => document.querySelector('#root')?.hasChildNodes())
  return page
}

/** The command lines of all processes that were started on this home directory, however deep. */
export async function processesOf(home: string): Promise<string[]> {
  const found: string[] = []
  for (const id of await readdir('/proc')) {
    if (!/^\d+$/.test(id)) continue
    // A process that has ended meanwhile has no files to read.
    const read = (file: string) => readFile(`/proc/${id}/${file}`, 'utf8').catch(() => '')
    const command = await read('cmdline')
    if (command.includes(home) || (await read('environ')).includes(home)) found.push(command)
  }
  return found
}
