import type { Channel } from '../channel/channel.ts'
import type { Desktop } from './desktop.ts'

export interface DesktopNeeds {
  channel: Channel
  dataDir: string
  /** Ends the whole application, as the tray's "Exit" does. */
  quit(): void
}

export function createDesktop(_needs: DesktopNeeds): Desktop {
  const nothing = async () => undefined
  return {
    async start(address) {
      console.log(`Open this address in a browser on this machine:\n${address}`)
    },
    showWindow: () => undefined,
    window: { minimize: nothing, toggleMaximize: nothing, isMaximized: async () => false, hide: nothing },
    openUrl: nothing,
    openPath: async () => '',
    pickPath: async () => null,
    copyImage: nothing,
    showError: nothing,
    close: nothing,
  }
}
