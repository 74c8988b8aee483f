/** The page's one client of the host services. */
import { type ChannelClient, createChannelClient } from '#shared/channel/client.ts'
import { channelAddress } from './channel-address.ts'

export const ipcClient: ChannelClient = createChannelClient(
  (after) => new WebSocket(channelAddress(location, sessionStorage, after)),
)
