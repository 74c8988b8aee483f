/** The page's one client of the host services. */
import { type ChannelClient, createChannelClient } from '#shared/channel/client.ts'
import { takeWindowKey } from './window-key.ts'

export const ipcClient: ChannelClient = createChannelClient({
  open: () => new WebSocket(`ws://${location.host}`),
  getKey: () => takeWindowKey(location, sessionStorage),
  // Whatever is saved when a page closes is saved now as well: the other window reads it next.
  onReplaced: () => void dispatchEvent(new Event('pagehide')),
})
