/** The page's one client of the host services. */
import { type ChannelClient, createChannelClient } from '#shared/channel/client.ts'
import { takeWindowKey, takeWindowName } from './window-key.ts'

const channel = createChannelClient({
  open: () => new WebSocket(`ws://${location.host}`),
  getKey: () => takeWindowKey(location, sessionStorage),
  getWindow: () => takeWindowName(sessionStorage),
  // Whatever is saved when a page closes is saved now as well: the other window reads it next.
  onReplaced: () => void dispatchEvent(new Event('pagehide')),
})

/** So much may be lost when the page ends without notice. */
const LONGEST_HOLD_MS = 5
let held: (() => void)[] = []

/**
 * Has the requests made by `send` wait for the next one, or a moment when there is none. An agent's round ends with several
 * changes to store, and its next request to the model, a message without an answer, goes to the host ahead of them.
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
