/** The desktop as it is here: a browser window, the system's tray where it has one, and the user's programs. */
import type { TrayMenuNames } from '#shared/services/main-window.ts'
import type { Channel } from '../channel/channel.ts'
import { isInstalled } from '../installation.ts'
import { writeAddressPage } from './address-page.ts'
import { requireBrowser } from './browser/require-browser.ts'
import type { Desktop } from './desktop.ts'
import { createFileDialogs } from './dialogs/file-dialogs.ts'
import { hasDisplay } from './has-display.ts'
import { isAllowedOutside, openOutside, openPathOutside } from './open-outside.ts'
import type { TrayIcon } from './tray/tray.ts'
import { type AppWindow, openAppWindow } from './window/app-window.ts'
import { type OpenWindow, WindowForbidden } from './window/open-window.ts'
import { copyImage, getFilePath } from './window/page-requests.ts'

interface DesktopNeeds {
  channel: Channel
  /** Ends the whole application, as the tray's "Exit" does. */
  quit(): void
}

export function createDesktop({ channel, quit }: DesktopNeeds): Desktop {
  let appWindow: Promise<AppWindow> | undefined
  /** The path of a page that leads to the application where it may have no window. */
  let addressPage: string | undefined
  let trayIcon: TrayIcon | undefined
  /** English until the page has sent the names in the user's language. */
  let menuNames: TrayMenuNames = { show: 'Show App', exit: 'Exit' }

  const showWindow = () => {
    appWindow
      ?.then((window) => window.show())
      .catch((error) => console.error('[Desktop] The window could not be shown:', error))
  }

  const openUrl = async (url: string) => {
    if (!isAllowedOutside(url)) return 'Only web and mail addresses open outside the application.'
    const problem = hasDisplay() ? await openOutside(url) : 'There is no display.'
    if (problem) console.log(`${problem} Open this address in a browser:\n${url}`)
    return problem
  }

  /** The window that is open now, if any: the page may also be in an ordinary browser. */
  const getOpenWindow = async (): Promise<OpenWindow | undefined> => (await appWindow)?.current()

  const hasTrayIcon = async () => (await trayIcon?.isShown()) ?? false

  /**
   * Has the page ask what closing the window means. Whoever installed the application has no terminal to end it in, and
   * without a tray icon no other way to quit.
   */
  const askBeforeClosing = () => {
    if (trayIcon || !isInstalled() || !channel.hasPage()) return false
    channel.emit('MainWindow.closeRequested', {})
    return true
  }

  return {
    async openWindow(address) {
      if (!hasDisplay()) return false
      appWindow = openAppWindow({
        program: requireBrowser(),
        address,
        openUrl: (url) => void openUrl(url),
        hasTrayIcon,
        askBeforeClosing,
        onMaximizedChange: (isMaximized) => channel.emit('MainWindow.maximizedChanged', isMaximized),
      })
      try {
        await appWindow
      } catch (error) {
        if (!(error instanceof WindowForbidden)) throw error
        console.log(error.message)
        appWindow = undefined
        addressPage = await writeAddressPage(address)
        void openOutside(addressPage)
        return false
      }
      // The tray icon is loaded behind the window, which can do without it.
      const { showTrayIcon } = await import('./tray/tray.ts')
      trayIcon = await showTrayIcon({ names: () => menuNames, onShow: showWindow, onExit: quit })
      // The page may have sent the names for the menu while the icon was on its way.
      trayIcon?.redrawMenu()
      return true
    },
    hasTrayIcon,
    nameTrayMenu(names) {
      menuNames = names
      trayIcon?.redrawMenu()
    },
    showWindow: () => (addressPage ? void openOutside(addressPage) : showWindow()),
    window: {
      show: showWindow,
      minimize: async () => (await getOpenWindow())?.bounds.minimize(),
      toggleMaximize: async () => (await getOpenWindow())?.bounds.toggleMaximize(),
      isMaximized: async () => (await getOpenWindow())?.bounds.isMaximized() ?? false,
      hide: async () => (await getOpenWindow())?.hide(),
      isHidden: async () => (await getOpenWindow())?.isHidden() ?? false,
      async getFilePath(offer) {
        const window = await getOpenWindow()
        return window ? getFilePath(window.page, offer) : null
      },
    },
    openUrl,
    openPath: openPathOutside,
    pickPath: createFileDialogs(channel),
    async copyImage(png) {
      const window = await getOpenWindow()
      if (!window) throw new Error('Only the window of Zenthari can copy images.')
      await copyImage(window.page, png)
    },
    async showError(message) {
      if (!hasDisplay()) return
      const { showErrorWindow } = await import('./error-window.ts')
      await showErrorWindow(message)
    },
    async close() {
      const window = await appWindow?.catch(() => undefined)
      if (window) {
        await window.close()
        await pageHasLeft(channel)
      }
      await trayIcon?.remove()
    },
  }
}

/** Waits for the page's last messages, which are still on their way when its browser has ended. */
function pageHasLeft(channel: Channel): Promise<void> {
  return new Promise((resolve) => {
    if (!channel.hasPage()) resolve()
    channel.onPageLeft(resolve)
    // The page may be in an ordinary browser, which stays open, so the wait has a limit.
    setTimeout(resolve, 500)
  })
}
