/** How long `npm start` takes until its user can write, and how long the browser alone takes for that. */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { COMPOSER_FIELD } from '../src/renderer/src/components/chat/composer/composer-field.ts'
import { processesOf, startInWindow } from '../tests/support/window.ts'

const now = () => performance.timeOrigin + performance.now()

export async function measureStart(home: string): Promise<number> {
  const portFile = join(home, '.config', 'Zenthari', 'session-data', 'DevToolsActivePort')
  await rm(portFile, { force: true })
  const started = now()
  const app = await startInWindow(home, {}, ['npm', 'start'])
  try {
    const written = await writeLetter(portFile)
    // Lets the page finish its work behind the first screen, which also fills caches for the next start.
    await sleep(1500)
    return written - started
  } finally {
    app.process.kill()
    await untilAllHaveEnded(home)
  }
}

/**
 * Measures a start of the browser alone, with the same flags and a profile of its own. It runs behind an npm script too,
 * since that alone takes a while.
 */
export async function measureEmptyWindow(home: string): Promise<number> {
  const sessionData = join(home, 'empty-window')
  const portFile = join(sessionData, 'DevToolsActivePort')
  await mkdir(sessionData, { recursive: true })
  await rm(portFile, { force: true })
  const script = fileURLToPath(new URL('empty-window.ts', import.meta.url))
  const words = [process.execPath, script, join(home, 'browser'), sessionData]
  const start = words.map((word) => `"${word}"`).join(' ')
  await writeFile(join(sessionData, 'package.json'), JSON.stringify({ scripts: { start } }))
  const started = now()
  const browser = spawn('npm', ['start'], { cwd: sessionData, stdio: ['pipe', 'ignore', 'ignore'] })
  try {
    return (await writeLetter(portFile)) - started
  } finally {
    browser.stdin.end()
    await untilAllHaveEnded(home)
  }
}

async function untilAllHaveEnded(home: string) {
  while ((await processesOf(home)).length) await sleep(100)
}

/**
 * Types a letter, and answers when it is on the screen. The page is asked two short questions, which do not slow it down;
 * what tests use to look into a page does.
 */
async function writeLetter(portFile: string): Promise<number> {
  const page = await connectToPage(portFile)
  try {
    while (!(await page.evaluate(`(${waitForField})('${COMPOSER_FIELD}')`))) await sleep(1)
    await page.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'a', text: 'a' })
    const { shown, text } = (await page.evaluate(`(${readFirstKey})()`)) as { shown: number; text: string }
    if (!text) throw new Error('The message field has lost its first letter.')
    return shown
  } finally {
    page.close()
  }
}

/** Runs in the page. The field takes the focus itself once it can be written in. */
function waitForField(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    const look = () => {
      if (document.activeElement?.getAttribute('name') === name) resolve(true)
    }
    addEventListener('focusin', look)
    look()
  })
}

/** Runs in the page. The browser tells when the frame that followed the key was on the screen. */
function readFirstKey(): Promise<{ shown: number; text: string }> {
  return new Promise((resolve) => {
    new PerformanceObserver((list) => {
      const [key] = list.getEntries()
      const { value } = document.activeElement as HTMLTextAreaElement
      if (key) resolve({ shown: performance.timeOrigin + key.startTime + key.duration, text: value })
    }).observe({ type: 'first-input', buffered: true })
  })
}

async function connectToPage(portFile: string) {
  const socket = new WebSocket(await findPage(portFile))
  await new Promise((resolve) => socket.addEventListener('open', resolve))
  let lastId = 0
  const send = (method: string, params: object) =>
    new Promise<{ result?: { value?: unknown } }>((resolve) => {
      const id = ++lastId
      socket.addEventListener('message', ({ data }) => {
        const answer = JSON.parse(data)
        if (answer.id === id) resolve(answer.result ?? {})
      })
      socket.send(JSON.stringify({ id, method, params }))
    })
  return {
    send,
    /** Returns undefined if another page has replaced this one. */
    async evaluate(expression: string) {
      const params = { expression, awaitPromise: true, returnByValue: true }
      return (await send('Runtime.evaluate', params)).result?.value
    },
    close: () => socket.close(),
  }
}

async function findPage(portFile: string): Promise<string> {
  while (true) {
    const [port] = existsSync(portFile) ? (await readFile(portFile, 'utf8')).split('\n') : []
    const targets = port ? await (await fetch(`http://127.0.0.1:${port}/json/list`)).json() : []
    const page = targets.find(({ type }: { type: string }) => type === 'page')
    if (page) return page.webSocketDebuggerUrl
    await sleep(5)
  }
}
