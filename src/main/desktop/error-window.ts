/** A small window for the case that the application cannot start: a browser's where there is one, else the system's. */
import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '../../../resources/skills-shared/find-browser.mjs'
import { makeTemporaryFolder } from '../temporary-folder.ts'
import { startBrowser } from './browser/browser.ts'
import { browserArguments } from './browser/browser-arguments.ts'

/** In both languages, since the user's is not known yet. */
const TITLE = 'Zenthari 无法启动 · Zenthari could not start'

/** Answers when the user has closed the window. */
export async function showErrorWindow(message: string): Promise<void> {
  // On a Mac, a browser goes on without its window, so nobody could tell when the user has closed it.
  const program = process.platform === 'darwin' ? undefined : findBrowser()
  if (!program || !(await showInBrowser(program, message))) await showBySystem(message)
}

/** Answers false when the browser cannot show the message either. */
async function showInBrowser(program: string, message: string): Promise<boolean> {
  const sessionData = await makeTemporaryFolder('zenthari-error')
  // Deletes the folder also when Ctrl+C ends this process before the window is closed.
  process.once('exit', () => rmSync(sessionData, { recursive: true, force: true, maxRetries: 5 }))
  const profile = { sessionData, cache: join(sessionData, 'Cache') }
  const browser = startBrowser(program, browserArguments(errorPage(message), profile, [560, 340]))
  // A browser that started without an error may still show nothing: some hand over to another process, or do nothing at all.
  const hasBegun = await Promise.race([
    browser.send('Browser.getVersion').then(
      () => true,
      () => false,
    ),
    browser.forbidden.then(() => true),
  ])
  return hasBegun && (await browser.ended).exitCode === 0
}

function errorPage(message: string): string {
  const text = message.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  const page = `<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark">
    <title>Zenthari</title>
    <body style="font: 15px/1.5 system-ui; margin: 32px; overflow-wrap: anywhere">
    <h1 style="font-size: 18px">${TITLE}</h1>
    <p style="white-space: pre-line">${text}</p></body>`
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`
}

/** The commands that can show a message. It is never put into a script, where a quote in it could end the text. */
function systemMessages(message: string): [string, ...string[]][] {
  if (process.platform === 'darwin') {
    const script = 'on run argv\ndisplay alert (item 1 of argv) message (item 2 of argv) as critical\nend run'
    return [['osascript', '-e', script, TITLE, message]]
  }
  if (process.platform === 'win32') {
    const script = `Add-Type -AssemblyName System.Windows.Forms; [Windows.Forms.MessageBox]::Show($env:MESSAGE, "${TITLE}")`
    return [['powershell', '-NoProfile', '-Command', script]]
  }
  return [
    ['zenity', '--error', '--no-markup', `--text=${message}`],
    ['kdialog', '--error', message],
    ['xmessage', '-center', message],
  ]
}

async function showBySystem(message: string): Promise<void> {
  for (const [program, ...args] of systemMessages(message)) {
    const child = spawn(program, args, { stdio: 'ignore', env: { ...process.env, MESSAGE: message } })
    // Ending Zenthari in the terminal closes the message, which was printed there as well.
    process.once('exit', () => child.kill())
    const wasShown = await new Promise<boolean>((resolve) => {
      child.once('error', () => resolve(false))
      child.once('exit', () => resolve(true))
    })
    if (wasShown) return
  }
}
