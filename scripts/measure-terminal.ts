/**
 * Measures how soon the user of a server sees letters, output and folders, with the real page, a real shell and a real
 * network on this machine.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { startSshServer } from '../tests/peers/ssh-server/ssh-server.ts'
import { startDisplay } from '../tests/support/display.ts'
import { startInWindow } from '../tests/support/window.ts'

/** All in milliseconds. */
interface TerminalFigures {
  /** From a key press to the frame that shows the letter. */
  letter: number
  /** While 100 MB are printed. */
  longestFrame: number
  /** From Ctrl+C during that output to the next prompt. */
  stop: number
  /** From the click on a folder of 50,000 to its first entries. */
  folder: number
}

/**
 * The order of steps matters: the folder is measured before the terminal is used, the letters need
 * a cleared screen, and the interrupted output comes last because it leaves the terminal full of
 * text.
 */
export async function measureTerminal(): Promise<TerminalFigures> {
  const server = await startSshServer()
  mkdirSync(join(server.home, 'many'))
  execFileSync('sh', ['-c', 'seq 50000 | xargs touch'], { cwd: join(server.home, 'many') })
  // A line has 2 × 38 characters and a line break, 77 in all. `repeat` drops the fraction of
  // 100,000,000 / 77, so the file gets 1,298,701 lines, or 99,999,977 bytes.
  const line = `${'What a program prints while it works. '.repeat(2)}\n`
  writeFileSync(join(server.home, 'large'), line.repeat(100_000_000 / line.length))

  const home = mkdtempSync(join(tmpdir(), 'zenthari-bench-'))
  const settings = { state: { language: 'en', devMode: true }, version: 0 }
  const files = { ...server.files, 'settings.json': JSON.stringify({ 'mendril-settings': settings }) }
  mkdirSync(join(home, '.Zenthari'))
  // The files must be there before the application starts, since it is to find the server and the
  // settings in them.
  for (const [name, text] of Object.entries(files)) writeFileSync(join(home, '.Zenthari', name), text)
  const display = await startDisplay()
  const app = await startInWindow(home, { DISPLAY: display.name })
  try {
    const page = await app.page()
    await page.getByRole('button', { name: 'SSH', exact: true }).click()
    await page.getByRole('button', { name: 'Connect', exact: true }).click()
    // Once this entry is there, the connection stands, so its time does not count as part of
    // opening the folder.
    await page.getByRole('treeitem', { name: 'many' }).waitFor()
    const folder = await measureFolder(page)
    await page.locator('.xterm-screen').click()
    // The prompt has to be `> `, as `untilPrompt` looks for it, and `cat large` later needs this
    // folder.
    await page.keyboard.type(`cd ${server.home}; PS1='> '; clear\n`)
    await untilPrompt(page)
    const letter = await measureLetters(page)
    // Takes back the letters that were typed.
    await page.keyboard.press('Control+u')
    const longestFrame = await measurePrinting(page)
    return { letter, longestFrame, stop: await measureStop(page), folder }
  } finally {
    // The process has to end before its display and its home go away.
    app.process.kill()
    await app.ended
    await Promise.all([display.close(), server.close()])
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Clicks and reads the clock inside the page, so the way between Playwright and the browser is not
 * measured.
 */
async function measureFolder(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const began = performance.now()
        document.querySelector<HTMLElement>('[role=treeitem][aria-label=many]')?.click()
        const look = () => {
          const isThere =
            document.querySelectorAll('[role=treeitem][aria-level="5"][data-kind=file]').length > 3
          // A frame callback runs before the frame is painted; the timer set in it runs
          // afterwards, so the time includes the painting.
          if (isThere) requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - began)))
          else requestAnimationFrame(look)
        }
        look()
      }),
  )
}

/** Answers when the last line of the terminal is a prompt. */
function untilPrompt(page: Page): Promise<number> {
  // The answer is a time since the epoch, not a duration, so that `measureStop` can subtract a
  // time taken in this process.
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const look = () => {
          const rows = [...document.querySelectorAll('.xterm-rows > div')]
          const last = rows.map((row) => row.textContent.trimEnd()).findLast((text) => text)
          // The prompt is `>` after trimming. Ctrl+C may leave it behind cut-off output, as in
          // `What a pro^C>`, which counts too; `> cat large` does not, since text follows.
          if (last && /^(.*\^C)?>$/.test(last)) resolve(performance.timeOrigin + performance.now())
          else requestAnimationFrame(() => setTimeout(look))
        }
        look()
      }),
  )
}

/** Measures from the key to the frame behind the one that shows the letter. */
async function measureLetters(page: Page): Promise<number> {
  // Not awaited yet: the page has to watch while the loop below presses the keys.
  const times = page.evaluate(
    () =>
      new Promise<number[]>((resolve) => {
        const found: number[] = []
        let pressed = 0
        // Listens in the capture phase, ahead of the terminal's own handlers. `timeStamp` runs on
        // the same clock as `performance.now()`.
        addEventListener(
          'keydown',
          ({ timeStamp }) => {
            pressed = timeStamp
          },
          true,
        )
        const look = () => {
          const text = document.querySelector('.xterm-rows')?.textContent ?? ''
          // After two letters it looks for `xxx`, and so on. The time counts from the latest key,
          // so a letter has to show before the next press; the 60 ms between presses leave room
          // for that.
          if (text.includes('x'.repeat(found.length + 1))) found.push(performance.now() - pressed)
          if (found.length === 20) resolve(found)
          else requestAnimationFrame(() => setTimeout(look))
        }
        look()
      }),
  )
  for (let count = 0; count < 20; count++) {
    await page.keyboard.press('x')
    await sleep(60)
  }
  // The eleventh of 20 sorted times, the upper one of the two in the middle, so a few slow letters
  // do not decide the figure.
  return (await times).toSorted((a, b) => a - b)[10] ?? Number.NaN
}

async function measurePrinting(page: Page): Promise<number> {
  await page.evaluate(() => {
    const frames = { longest: 0, isOver: false }
    // Kept on `window`, since the second `evaluate` below can reach nothing else of this one.
    Object.assign(window, { frames_: frames })
    let before = performance.now()
    const look = (time: number) => {
      // Frames at 100, 116 and 180 ms make the longest 64 ms.
      frames.longest = Math.max(frames.longest, time - before)
      before = time
      if (!frames.isOver) requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  // The shell joins `"al"l` to `all`, so the awaited row can only be the output and not the
  // command as typed.
  await page.keyboard.type('cat large; echo "al"l\n')
  await page.locator('.xterm-rows > div', { hasText: /^all/ }).waitFor({ timeout: 120_000 })
  return page.evaluate(() => {
    const { frames_: frames } = window as unknown as { frames_: { longest: number; isOver: boolean } }
    frames.isOver = true
    return frames.longest
  })
}

async function measureStop(page: Page): Promise<number> {
  // Two copies of the file, so that the output is still running when Ctrl+C comes a second later.
  await page.keyboard.type('clear; cat large large\n')
  await sleep(1000)
  const pressed = performance.timeOrigin + performance.now()
  await page.keyboard.press('Control+c')
  return (await untilPrompt(page)) - pressed
}
