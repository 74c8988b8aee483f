/** Notices a page that crashes, hangs or cannot be loaded, records it, and asks for the page to be loaded again. */
import { recordCrash } from '../../crash-log.ts'
import { type Browser, type DevToolsSession, inBackground } from '../browser/browser.ts'

const QUESTION_EVERY_MS = 10_000
/** A page that has not answered for so long is recorded as hanging, and given up after as long again. */
const PATIENCE_MS = 30_000

export interface WatchedPage {
  browser: Browser
  page: DevToolsSession
  targetId: string
  windowId: number
}

export function watchPageHealth(
  { browser, page, targetId, windowId }: WatchedPage,
  address: string,
  loadAgain: () => void,
): void {
  // The key of this start stands behind "#" and belongs in no file.
  const url = address.replace(/#.*/, '')
  const record = (text: string, event: string, details: Record<string, unknown> = {}) => {
    const payload = { windowId, webContentsId: targetId, url, ...details }
    console.error(text, payload)
    recordCrash(event, payload)
  }

  browser.on('Target.targetCrashed', ({ targetId: crashed, status, errorCode }) => {
    if (crashed !== targetId) return
    record('[Main] Window render process gone:', 'window_render_process_gone', {
      details: { reason: status, exitCode: errorCode },
    })
    loadAgain()
  })

  const followFailedLoad = async (address: string) => {
    try {
      const errorCode = await readErrorCode(page)
      record('[Main] Renderer failed to load:', 'window_did_fail_load', {
        validatedURL: address.replace(/#.*/, ''),
        errorCode,
        errorDescription: `The page could not be loaded (${errorCode}).`,
      })
    } finally {
      // The page is loaded a moment later, since what stood in the way, such as a change of network, would still be there
      // now.
      setTimeout(loadAgain, 1000)
    }
  }
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === targetId && frame.unreachableUrl) inBackground(followFailedLoad(frame.unreachableUrl))
  })

  watchForHanging(page, browser.ended, {
    onHanging: () => record('[Main] Renderer became unresponsive:', 'window_renderer_unresponsive'),
    onGivenUp: () => inBackground(giveUp(browser, page)),
  })
}

/** Ends the page's process, which then counts as crashed. */
async function giveUp(browser: Browser, page: DevToolsSession): Promise<void> {
  const { targetInfos } = await browser.send('Target.getTargets')
  // A page with its developer tools open may just stand at a breakpoint.
  if (targetInfos.some(({ url }) => url.startsWith('devtools://'))) return
  // The only answer to `Page.crash` is that the page has crashed.
  await page.send('Page.crash').catch(() => undefined)
}

/** Reads from the browser's own error page why the page could not be loaded. */
async function readErrorCode(page: DevToolsSession): Promise<string> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      if (document.readyState === 'complete') resolve()
      else addEventListener('load', resolve)
    }).then(() => loadTimeDataRaw.errorCode)`,
    awaitPromise: true,
  })
  return typeof result.value === 'string' ? result.value : 'unknown'
}

function watchForHanging(
  page: DevToolsSession,
  ended: Promise<unknown>,
  { onHanging, onGivenUp }: { onHanging(): void; onGivenUp(): void },
): void {
  let hasDialog = false
  page.on('Page.javascriptDialogOpening', () => {
    hasDialog = true
  })
  page.on('Page.javascriptDialogClosed', () => {
    hasDialog = false
  })

  let unansweredSince: number | undefined
  let isReported = false
  const timer = setInterval(() => {
    if (unansweredSince === undefined) {
      unansweredSince = performance.now()
      const answered = () => {
        unansweredSince = undefined
        isReported = false
      }
      page.send('Runtime.evaluate', { expression: '0' }).then(answered, answered)
      return
    }
    // A page with an open message box waits for the user.
    if (hasDialog) unansweredSince = performance.now()
    const silence = performance.now() - unansweredSince
    if (silence >= PATIENCE_MS && !isReported) {
      isReported = true
      onHanging()
    } else if (silence >= 2 * PATIENCE_MS) onGivenUp()
  }, QUESTION_EVERY_MS)
  void ended.then(() => clearInterval(timer))
}
