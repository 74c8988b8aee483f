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
  /** What its owner enters. */
  config: Record<string, string>
  /** Somebody writes to the bot. Answers the message's id; the same id once more is the same message. */
  say(text: string, options?: Said): string
  /** What the bot has written, in order. A message that grows stands here once, with its latest text. */
  sent: SentMessage[]
  /** From now on it refuses the bot's credentials, and hangs up where the real one does. */
  withdraw(): void
  /** So many of the next requests it refuses, since there were too many. */
  beBusy(requests?: number): void
  /** As if its machine were away from the network. */
  goAway(): Promise<void>
  comeBack(): Promise<void>
  /** Something that is no message of its protocol. */
  sendBroken(frame: string): void
  /** How many connections the bot has open. */
  listeners(): number
  close(): Promise<void>
}

export interface Said {
  chatId?: string
  messageId?: string
  from?: string
  /** Another bot has written it. */
  byBot?: boolean
  inGroup?: boolean
  /** In a group. */
  mentionsBot?: boolean
  /** The usual one, or this PNG where the platform can have others. */
  picture?: boolean | Buffer
  /** Somebody speaks, in place of the text. */
  voice?: boolean
  /** With a file of this name. */
  file?: string
  /** Somebody tells where he is, in place of the text. */
  place?: boolean
  /** It answers another message, where the platform tells what stands in that. */
  repliesTo?: QuotedMessage
}

/** Without a text it is a picture. Whoever is called "the bot" is this one itself. */
export interface QuotedMessage {
  from: string
  text?: string
}

export interface SentMessage {
  chatId: string
  text: string
  replyTo?: string
  /** Its Markdown shows as it is meant, in a message that may not. */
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

/** A list is [status, JSON]; bytes are a picture or a recording. */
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
  /** To all who listen. */
  tell(frame: unknown): void
  /** What is the same for all platforms. */
  common: Pick<ChatPlatform, 'beBusy' | 'goAway' | 'comeBack' | 'sendBroken' | 'listeners' | 'close'>
}

/**
 * Where those that start from now on say that they are, and how far their clocks are ahead. Under a name that exists nowhere,
 * only a proxy finds them.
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
/** Everybody has an id of his own, which is the same in each chat. */
export function idOf(name: string): number {
  if (!people.includes(name)) people.push(name)
  return people.indexOf(name) + 7
}

/** What the platform shows in these chats. */
export const textsIn = ({ sent }: Pick<ChatPlatform, 'sent'>, ...chatIds: string[]): string[] =>
  sent.filter(({ chatId }) => chatIds.includes(chatId)).map(({ text }) => text)

let count = 0
export const newId = (prefix = '') => `${prefix}${++count}`
