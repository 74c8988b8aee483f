/**
 * Some platforms only tell a public web server what is written to a bot. The user runs one that passes it on: in the
 * platform's own form, or in a plain one that is the same for all.
 */
import { errorMessage } from '#shared/error-message.ts'
import { OwnerNeeded, RelayUnreachable } from './failures.ts'
import type { Hear, IncomingMessage, Listening } from './platform.ts'
import { toOwnTime } from './request.ts'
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

/** `address`: of the platform, by whose clock a message has its time. `hearNative` answers whether the message is in the platform's own form. */
export async function listenToRelay(
  { address, wsUrl }: { address: string; wsUrl: string | undefined },
  signal: AbortSignal,
  hear: Hear,
  hearNative: (message: unknown) => boolean,
): Promise<Listening> {
  if (!wsUrl) {
    const reason = 'It can send, and gets no messages: wsUrl names no relay.'
    return { note: { problem: 'withoutRelay', reason }, lost: new Promise(() => undefined) }
  }
  const url = URL.parse(wsUrl)
  if (!url || !['ws:', 'wss:'].includes(url.protocol))
    throw new OwnerNeeded('wsUrl is no address of a relay, such as wss://relay.example.com/ws.', 'badRelay')
  // Errors name the relay without the rest of its address, which may hold a key.
  const relay = `${url.protocol}//${url.host}`
  const socket = await openSocket(wsUrl, signal, (message) => {
    if (!hearNative(message)) hearPlain(message as RelayMessageFrame, address, hear)
  }).catch((error) => {
    throw new RelayUnreachable(`The relay ${relay} cannot be reached: ${errorMessage(error)}`)
  })
  const lost = socket.closed.then(
    ({ code }) => new Error(`The relay ${relay} has closed the connection (${code}).`),
  )
  return { lost }
}

function hearPlain(frame: RelayMessageFrame, address: string, hear: Hear): void {
  const { chatId, content, senderId, senderName, messageId, timestamp } = frame
  if (!chatId || typeof content !== 'string' || !content) return
  const message: IncomingMessage = {
    chatId: String(chatId),
    messageId: String(messageId ?? ''),
    content,
    senderId: String(senderId ?? ''),
    senderName: String(senderName ?? ''),
  }
  hear({ ...message, timestamp: toOwnTime(address, Number(timestamp)) }, () => message)
}
