/** One run of the browser, with the application's page in it. */
import { setTimeout as sleep } from 'node:timers/promises'
import { setBrowserVersion } from '../../crash-log.ts'
import { StartError } from '../../start-error.ts'
import {
  type Browser,
  BrowserEnded,
  type DevToolsSession,
  inBackground,
  startBrowser,
} from '../browser/browser.ts'
import { browserArguments } from '../browser/browser-arguments.ts'
import { setPreferences } from '../browser/browser-preferences.ts'
import { prepareProfile, waitForLastBrowser } from '../browser/browser-profile.ts'
import { openInOwnBrowser } from '../open-outside.ts'
import { watchPageHealth } from './page-health.ts'
import { applyPageRules } from './page-rules.ts'
import { followBounds, type WindowBounds } from './window-bounds.ts'
import { type WithdrawnWindow, withdrawWindow } from './withdraw-window.ts'

export interface OpenWindow {
  browser: Browser
  page: DevToolsSession
  bounds: WindowBounds
  /** Brings the window to the front from wherever it is. */
  show(): Promise<void>
  /** Takes the window off the screen while a tray icon can bring it back, else minimizes it. */
  hide(): Promise<void>
  /** Whether the window is off the screen. The browser takes such a window for one that the user looks at. */
  isHidden(): boolean
  close(): Promise<void>
}

export interface WindowNeeds {
  program: string
  address: string
  openUrl(url: string): void
  onMaximizedChange(isMaximized: boolean): void
  hasTrayIcon(): Promise<boolean>
  /** Answers whether the page asks the user what closing means; else the window is hidden. */
  askBeforeClosing(): boolean
  /** Whether a page that has failed may be loaded again by itself. */
  mayComeBack(): boolean
}

const SIZE: [number, number] = [1280, 800]

/**
 * How long a page may take to save its last changes when the window closes. On a busy machine that needs seconds; a page
 * that hangs never answers.
 */
const LONGEST_GOODBYE_MS = 6000

export async function openWindow(needs: WindowNeeds): Promise<OpenWindow> {
  const { program, address } = needs
  const profile = await prepareProfile(program)
  await waitForLastBrowser(profile)
  setPreferences(profile.sessionData)
  // Every user of the machine can read command lines, so the key in the address follows through the pipe.
  const browser = startBrowser(program, browserArguments(new URL(address).origin, profile, SIZE))
  try {
    const { page, targetId } = await Promise.race([attachToPage(browser), failWhenForbidden(browser)])
    return await furnish(browser, page, targetId, needs)
  } catch (error) {
    await browser.close()
    if (!(error instanceof BrowserEnded)) throw error
    const { lastOutput } = await browser.ended
    const reason = readReason(lastOutput)
    throw new StartError([
      `The browser ${program} opened no window: install another one or name it in CHROMIUM_PATH. ${reason}`,
      `浏览器 ${program} 没有打开窗口。请安装其他浏览器，或在环境变量 CHROMIUM_PATH 中指定。${reason}`,
    ])
  }
}

async function furnish(
  browser: Browser,
  page: DevToolsSession,
  targetId: string,
  { program, address, openUrl, onMaximizedChange, hasTrayIcon, askBeforeClosing, mayComeBack }: WindowNeeds,
): Promise<OpenWindow> {
  let isPageLost = false
  const load = () => {
    isPageLost = false
    inBackground(page.send('Page.navigate', { url: address }))
  }
  load()

  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })
  const bounds = followBounds(browser, page, windowId, onMaximizedChange)
  watchPageHealth({ browser, page, targetId, windowId }, address, () => {
    if (mayComeBack()) load()
    else isPageLost = true
  })

  let withdrawal: Promise<WithdrawnWindow | undefined> | undefined
  const hide = async () => {
    if (await hasTrayIcon()) withdrawal ??= findProcess(browser).then(withdrawWindow).catch(reportStillThere)
    if (await withdrawal) return
    withdrawal = undefined
    await bounds.minimize()
  }

  const rules = applyPageRules(page, targetId, {
    address,
    openUrl,
    onCloseRequest: () => {
      if (!askBeforeClosing()) inBackground(hide())
    },
  })
  // Any other window is stopped before it loads, and its address opens in the user's browser. A window that the page asks
  // for has no address yet. The others come from the browser's own menu or, on a Mac, from any other program.
  browser.on('Target.attachedToTarget', ({ targetInfo }) => {
    if (!targetInfo.url) openUrl(rules.takeOpenedAddress())
    else if (process.platform === 'darwin') void openInOwnBrowser(program, targetInfo.url)
    else openUrl(targetInfo.url)
    inBackground(browser.send('Target.closeTarget', { targetId: targetInfo.targetId }))
  })

  await Promise.all([
    rules.applied,
    browser.send('Browser.getVersion').then(({ product }) => setBrowserVersion(product)),
    browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
    ...grantPermissions(browser, new URL(address).origin),
  ])
  return {
    browser,
    page,
    bounds,
    hide,
    isHidden: () => withdrawal !== undefined,
    async show() {
      const withdrawn = await withdrawal
      withdrawal = undefined
      await withdrawn?.bringBack()
      if (isPageLost) load()
      await page.send('Page.bringToFront')
    },
    async close() {
      // The page is closed first, alone: a browser that ends as a whole cuts off what its page says at last.
      const pageEnded = new Promise((resolve) => browser.on('Target.targetDestroyed', resolve))
      inBackground(browser.send('Target.closeTarget', { targetId }))
      await Promise.race([pageEnded, browser.ended, sleep(LONGEST_GOODBYE_MS)])
      await browser.close()
    },
  }
}

async function attachToPage(browser: Browser): Promise<{ page: DevToolsSession; targetId: string }> {
  const attached = new Promise<{ page: DevToolsSession; targetId: string }>((resolve) => {
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) =>
      resolve({ page: browser.session(sessionId), targetId }),
    )
  })
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  })
  const { page, targetId } = await Promise.race([attached, failWhenEnded(browser)])
  inBackground(page.send('Runtime.runIfWaitingForDebugger'))
  return { page, targetId }
}

function reportStillThere(error: unknown): undefined {
  console.error('[Desktop] The window is minimized, since it could not be hidden:', error)
}

async function findProcess(browser: Browser): Promise<number> {
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
  return processInfo.find(({ type }) => type === 'browser')?.id ?? 0
}

/** No program may speak to the browser, so that it cannot become this application's window. */
export class WindowForbidden extends Error {
  override readonly name = 'WindowForbidden'
  override readonly message =
    'The administrator of this computer lets no program control a browser, so Zenthari has no window of its own.'
}

async function failWhenForbidden(browser: Browser): Promise<never> {
  await browser.forbidden
  throw new WindowForbidden()
}

async function failWhenEnded(browser: Browser): Promise<never> {
  await browser.ended
  throw new BrowserEnded()
}

/** The browser's last words, without the source line that each of them begins with. */
function readReason(lastOutput: string): string {
  const lines = lastOutput.trim().split('\n').slice(-2)
  return lines.map((line) => line.replace(/^\[[^\]]*\] /, '')).join(' ')
}

/** What the page may do without asking the user; everything else still asks. */
function grantPermissions(browser: Browser, origin: string): Promise<void>[] {
  return ['notifications', 'clipboard-read', 'clipboard-write'].map((name) =>
    browser.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin }),
  )
}
