/** The page's one client of the host services. */
import { type ChannelClient, createChannelClient } from '#shared/channel/client.ts'
import { takeWindowKey, takeWindowName } from './window-key.ts'

const channel = createChannelClient({
  open: () => new WebSocket(`ws://${location.host}`),
  getKey: () => takeWindowKey(location, sessionStorage),
  getWindow: () => takeWindowName(sessionStorage),
  // Another window takes over and reads what is stored, so this one saves all that it would save on closing.
  onReplaced: () => void dispatchEvent(new Event('pagehide')),
})

/** What is held may be lost when the page ends without notice, so it is held no longer than this. */
const LONGEST_HOLD_MS = 5
let held: (() => void)[] = []

/**
 * Holds the requests that `send` makes until the next `invoke`, or for a moment when there is none. An agent's round ends
 * with several changes to store, and its next request to the model, which needs no `invoke`, goes to the host ahead of them.
 */
export function holdRequests(send: () => void): void {
  if (!held.length) setTimeout(sendHeldRequests, LONGEST_HOLD_MS)
  held.push(send)
}

export function sendHeldRequests(): void {
  const due = held
  held = []
  for (const send of due) send()
}

export const ipcClient: ChannelClient = {
  ...channel,
  invoke(name, ...request) {
    sendHeldRequests()
    return channel.invoke(name, ...request)
  },
}
