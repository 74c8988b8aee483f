/**
 * The page stays in its window: it may load itself again and nothing else. Any other address that the user follows
 * goes to their browser, a wish to close the window hides it, and one to load the page again, which ends every run, goes to
 * the page.
 *
 * The browser asks the page before it leaves, for whatever reason ("beforeunload"), and the page always objects;
 * the question then arrives here. Only the events just before it tell a closing window from a navigation.
 */
import type { Protocol } from 'devtools-protocol'
import { OWN_WINDOW, RELOAD_WISH } from '#shared/services/main-window.ts'
import { HIDE_BROWSER_MENU } from '../../browser-menu.ts'
import { type DevToolsSession, inBackground } from '../browser/browser.ts'

/** A new window would show for a moment before it is turned away, so the page's wish for one becomes a navigation. */
const PAGE_SCRIPT = `
  if (window === window.top) {
    globalThis.${OWN_WINDOW} = true
    addEventListener('beforeunload', (event) => event.preventDefault())
    addEventListener('click', (event) => {
      const link = event.target.closest?.('a[target=_blank]')
      if (link && !link.download) link.target = '_self'
    }, true)
    window.open = (address) => {
      if (address) location.assign(address)
      return null
    }
    ${HIDE_BROWSER_MENU}
  }
`

const RELOAD = `if (dispatchEvent(new Event('${RELOAD_WISH}', { cancelable: true }))) location.reload()`

/**
 * Only an address that a click or the page's own script asks for is opened, not what a text or a file brings along, such as
 * a refresh.
 */
const FOLLOWED: Protocol.Page.ClientNavigationReason[] = ['anchorClick', 'scriptInitiated']

export interface PageRules {
  /** The page's own address; the part after "#" does not count. */
  address: string
  openUrl(url: string): void
  onCloseRequest(): void
}

export function applyPageRules(
  page: DevToolsSession,
  frameId: string,
  { address, openUrl, onCloseRequest }: PageRules,
): { applied: Promise<unknown>; takeOpenedAddress(): string } {
  /** Where the page is about to go, between the first sign of a navigation and its end. */
  let destination: string | undefined
  let isFollowed = false
  let isReloadRequested = false
  /** The browser loads the page again, and the page has not asked for it. */
  let isReloadByBrowser = false
  /** What the page last wanted to see in a window of its own. */
  let openedAddress = ''

  const openOutside = (url: string) => {
    if (new URL(url).origin !== new URL(address).origin) openUrl(url)
  }

  // The browser lets a page object to being left only when the user has clicked or typed in it, so each new page is marked
  // as touched.
  const countAsTouched = () => page.send('Runtime.evaluate', { expression: '0', userGesture: true })

  page.on('Page.frameRequestedNavigation', (request) => {
    if (request.disposition !== 'currentTab') openedAddress = request.url
    else if (request.frameId === frameId) {
      destination = request.url
      isReloadRequested = isSamePage(request.url, address)
      isFollowed = FOLLOWED.includes(request.reason)
    }
  })
  page.on('Page.windowOpen', ({ url }) => {
    openedAddress = url
  })
  page.on('Page.frameStartedNavigating', (navigation) => {
    if (navigation.frameId !== frameId) return
    isReloadByBrowser = !isReloadRequested && navigation.navigationType.startsWith('reload')
    destination = navigation.url
  })
  page.on('Page.frameStoppedLoading', (frame) => {
    if (frame.frameId === frameId) destination = undefined
  })

  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    const isReload = destination !== undefined && isSamePage(destination, address)
    const accept = isReload && !isReloadByBrowser
    inBackground(page.send('Page.handleJavaScriptDialog', { accept }))
    if (isReload && isReloadByBrowser) inBackground(page.send('Runtime.evaluate', { expression: RELOAD }))
    if (destination === undefined) onCloseRequest()
    else if (!isReload && isFollowed) openOutside(destination)
    destination = undefined
    isFollowed = false
    isReloadByBrowser = false
  })

  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== frameId) return
    destination = undefined
    isReloadRequested = false
    if (frame.unreachableUrl) return
    if (isSamePage(frame.url, address)) inBackground(countAsTouched())
    // Another page can be here in the first moments only, before the rules were in place.
    else inBackground(page.send('Page.navigate', { url: address }))
  })

  const applied = Promise.all([
    page.send('Page.enable'),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: PAGE_SCRIPT, runImmediately: true }),
    countAsTouched(),
  ]).then(() => {
    // The first page may have arrived before the browser began to tell of navigations.
    destination = undefined
  })
  return {
    applied,
    takeOpenedAddress() {
      const address = openedAddress
      openedAddress = ''
      return address
    },
  }
}

function isSamePage(url: string, address: string): boolean {
  const [a, b] = [new URL(url), new URL(address)]
  return a.origin === b.origin && a.pathname === b.pathname
}
