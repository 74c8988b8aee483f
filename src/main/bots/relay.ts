/**
 * Some platforms only tell a public web server what is written to a bot. The user runs one that passes it on: in the
 * platform's own form, or in a plain one that is the same for all.
 */
import { errorMessage } from '#shared/error-message.ts'
import { OwnerNeeded, RelayUnreachable } from './failures.ts'
import type { Hear, IncomingMessage, Listening } from './platform.ts'
import { openSocket } from './socket.ts'

interface RelayMessageFrame {
  chatId?: string | number
  content?: string
  senderId?: string
  senderName?: string
  messageId?: string
  /** In milliseconds. */
  timestamp?: number
}

/** `hearNative` answers whether the message is in the platform's own form. */
export async function listenToRelay(
  wsUrl: string | undefined,
  signal: AbortSignal,
  hear: Hear,
  hearNative: (message: unknown) => boolean,
): Promise<Listening> {
  if (!wsUrl) {
    const note = 'It can send, and gets no messages: wsUrl names no relay.'
    return { note, lost: new Promise(() => undefined) }
  }
  const address = URL.parse(wsUrl)
  if (!address || !['ws:', 'wss:'].includes(address.protocol))
    throw new OwnerNeeded('wsUrl is no address of a relay, such as wss://relay.example.com/ws.', 'badRelay')
  // The rest of it may hold a key.
  const relay = `${address.protocol}//${address.host}`
  const socket = await openSocket(wsUrl, signal, (message) => {
    if (!hearNative(message)) hearPlain(message as RelayMessageFrame, hear)
  }).catch((error) => {
    throw new RelayUnreachable(`The relay ${relay} cannot be reached: ${errorMessage(error)}`)
  })
  const lost = socket.closed.then(
    ({ code }) => new Error(`The relay ${relay} has closed the connection (${code}).`),
  )
  return { lost }
}

function hearPlain(frame: RelayMessageFrame, hear: Hear): void {
  const { chatId, content, senderId, senderName, messageId, timestamp } = frame
  if (!chatId || typeof content !== 'string' || !content) return
  const message: IncomingMessage = {
    chatId: String(chatId),
    messageId: String(messageId ?? ''),
    content,
    senderId: String(senderId ?? ''),
    senderName: String(senderName ?? ''),
  }
  hear({ ...message, timestamp: Number(timestamp) || undefined }, () => message)
}
