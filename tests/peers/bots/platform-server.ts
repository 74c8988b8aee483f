/**
 * What the platforms of the bots have in common: an HTTP interface, a WebSocket on which they tell their news, and a
 * network that can be away. Each platform says in a file of its own how it answers, and what it refuses.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { type WebSocket, WebSocketServer } from 'ws'

export interface ChatPlatform {
  /** For `startApplication`. */
  env: Record<string, string>
  type: string
  /** The settings that the bot's owner enters. */
  config: Record<string, string>
  /** Somebody writes to the bot. Answers the message's id; the same id once more is the same message. */
  say(text: string, options?: Said): string
  /** What the bot has written, in order. A message that grows stands here once, with its latest text. */
  sent: SentMessage[]
  /** From now on the platform refuses the bot's credentials. It also closes connections where the real one does. */
  withdraw(): void
  /** Refuses this many of the next requests, as if there were too many. */
  beBusy(requests?: number): void
  /** Makes the platform unreachable until `comeBack`. */
  goAway(): Promise<void>
  comeBack(): Promise<void>
  /** Sends the bots a frame that is no message of the platform's protocol. */
  sendBroken(frame: string): void
  /** How many connections the bot has open. */
  listeners(): number
  close(): Promise<void>
}

export interface Said {
  chatId?: string
  messageId?: string
  from?: string
  /** The message was written by another bot. */
  byBot?: boolean
  inGroup?: boolean
  /** Only counts in a group. */
  mentionsBot?: boolean
  /** Sends the usual picture, or this PNG if the platform can have others. */
  picture?: boolean | Buffer
  /** Sends a voice message in place of the text. */
  voice?: boolean
  /** Sends a file of this name. */
  file?: string
  /** Sends a location in place of the text. */
  place?: boolean
  /** The message that this one replies to, on platforms that tell the bot what it says. */
  repliesTo?: QuotedMessage
}

/**
 * A message that somebody has replied to. Without a text it is a picture, and `from` is "the bot" where the bot wrote it.
 */
export interface QuotedMessage {
  from: string
  text?: string
}

export interface SentMessage {
  chatId: string
  text: string
  replyTo?: string
  /** The platform shows the text's Markdown as it is meant, and not its signs. */
  isDrawn?: boolean
}

export interface PlatformRequest {
  method: string
  path: string
  query: URLSearchParams
  headers: Record<string, string | string[] | undefined>
  // biome-ignore lint/suspicious/noExplicitAny: whatever the bot sends; a wrong form fails the test
  json: any
  body: Buffer
}

/** An array is [status, JSON]; a buffer is a picture or a recording. */
export type PlatformReply = object | [status: number, json: object] | Buffer

export const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/** A tenth of a second of a tone, as the platforms record voices: Opus in Ogg. */
export const VOICE = Buffer.from(
  'T2dnUwACAAAAAAAAAACFmCtxAAAAAP+iPgUBE09wdXNIZWFkAQE4AYA+AAAAAABPZ2dTAAAAAAAAAAAAAIWYK3EBAAAAe+7v7QGs' +
    'T3B1c1RhZ3MfAAAAbGlib3B1cyAxLjMuMSwgbGlib3B1c2VuYyAwLjIuMQIAAAAjAAAARU5DT0RFUj1vcHVzZW5jIGZyb20gb3B1' +
    'cy10b29scyAwLjJSAAAARU5DT0RFUl9PUFRJT05TPS0tZGlzY2FyZC1jb21tZW50cyAtLXBhZGRpbmcgMCAtLXNwZWVjaCAtLWJp' +
    'dHJhdGUgOCAtLWZyYW1lc2l6ZSA2ME9nZ1MABLgXAAAAAAAAhZgrcQIAAABoAfWCAzgyJBjg5wC0Bz9rR5MNKBMoq/WBMt8LgF3U' +
    'KysfXlU+iy9WlrwSsoZ7mCI3mrNhmT3wrP2JtCLQ7701GOigTB6EdPXISSmR8eUZnio5K8alQT4KznfqGIudCv3iAicfkuFCKKhG' +
    'TkdhW0PM4bgIojuMR0hdyGFou+giBuM90UWDAsGhBooxdeKzeP5hZ+T0AIA=',
  'base64',
)

export interface PlatformServer {
  address: string
  socketAddress: string
  sockets: Set<WebSocket>
  /** Sends a frame to all bots that listen. */
  tell(frame: unknown): void
  /** The methods that work the same on all platforms. */
  common: Pick<ChatPlatform, 'beBusy' | 'goAway' | 'comeBack' | 'sendBroken' | 'listeners' | 'close'>
}

/**
 * The name and the clock of platforms that are started from now on. Under a name that exists nowhere, only a proxy finds
 * them.
 */
export const network = { host: '127.0.0.1', aheadMs: 0 }

/** `tooMany`: how the platform says that it is asked too often. */
export async function startPlatformServer(
  answer: (request: PlatformRequest) => PlatformReply | undefined,
  tooMany: PlatformReply,
  onSocket: (socket: WebSocket, url: URL) => void = () => undefined,
): Promise<PlatformServer> {
  const { host, aheadMs } = network
  let refused = 0
  const server = createServer(async (incoming, response) => {
    const url = new URL(incoming.url ?? '', 'http://platform')
    const body = await buffer(incoming)
    const json = incoming.headers['content-type']?.includes('json') ? JSON.parse(String(body)) : undefined
    const { method = '', headers } = incoming
    const request = {
      method,
      path: decodeURIComponent(url.pathname),
      query: url.searchParams,
      headers,
      json,
      body,
    }
    const missing: PlatformReply = [404, { message: `There is no ${method} ${url.pathname}` }]
    const reply = refused-- > 0 ? tooMany : (answer(request) ?? missing)
    if (aheadMs) response.setHeader('date', new Date(Date.now() + aheadMs).toUTCString())
    if (Buffer.isBuffer(reply)) {
      const type = reply[0] === PICTURE[0] ? 'image/png' : 'audio/ogg'
      return response.writeHead(200, { 'content-type': type }).end(reply)
    }
    const [status, content] = Array.isArray(reply) ? reply : [200, reply]
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
  })
  const listening = new WebSocketServer({ server })
  const sockets = new Set<WebSocket>()
  listening.on('connection', (socket, { url = '' }) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
    onSocket(socket, new URL(url, 'http://platform'))
  })
  const open = async (port = 0) => {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
  }
  await open()
  const { port } = server.address() as AddressInfo

  const goAway = async () => {
    if (!server.listening) return
    server.close()
    for (const socket of sockets) socket.terminate()
    server.closeAllConnections()
    await once(server, 'close')
  }
  const tell = (frame: unknown) => {
    for (const socket of sockets) socket.send(typeof frame === 'string' ? frame : JSON.stringify(frame))
  }
  return {
    address: `http://${host}:${port}`,
    socketAddress: `ws://${host}:${port}`,
    sockets,
    tell,
    common: {
      beBusy(requests = 1) {
        refused = requests
      },
      goAway,
      comeBack: () => open(port),
      sendBroken: tell,
      listeners: () => sockets.size,
      close: goAway,
    },
  }
}

const people = ['Ada']
/** A person's id, which is the same in each chat. */
export function idOf(name: string): number {
  if (!people.includes(name)) people.push(name)
  return people.indexOf(name) + 7
}

/** The texts that the bot has written to these chats. */
export const textsIn = ({ sent }: Pick<ChatPlatform, 'sent'>, ...chatIds: string[]): string[] =>
  sent.filter(({ chatId }) => chatIds.includes(chatId)).map(({ text }) => text)

let count = 0
export const newId = (prefix = '') => `${prefix}${++count}`
