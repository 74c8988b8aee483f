/**
 * A web server with answers as none should give them: endless ones, wrong lengths, data that unpacks to a thousand times its
 * size. The first part of an address names the way in which it is odd; without one, the ways take turns.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { pipeline, Readable, type Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { listen, type OpenServer } from '../support/listen.ts'

const MB = 1024 * 1024
/** More bytes than any host can hold, but still an end, in case a host reads on and on. */
const ENDLESS = 700 * MB
const PIECE_BYTES = 64 * 1024
const BLANKS = gzipSync(Buffer.alloc(MB, ' '))

/** Writes `before`, and then repeats `what` until `most` bytes are written. */
export function pour(to: Writable, what: string | Buffer, { before = '', most = ENDLESS } = {}): void {
  const piece = Buffer.alloc(what.length * Math.ceil(PIECE_BYTES / what.length), what)
  const pieces = function* () {
    yield Buffer.from(before)
    for (let sent = 0; sent < most; sent += piece.length) yield piece
  }
  // An error only means that the reader has heard enough and hung up.
  pipeline(Readable.from(pieces()), to, () => undefined)
}

type Way = (response: ServerResponse) => void

const say =
  (what: string, before = ''): Way =>
  (response) =>
    pour(response, what, { before })
const sayEvents =
  (what: string, before = ''): Way =>
  (response) =>
    pour(response.writeHead(200, { 'Content-Type': 'text/event-stream' }), what, { before })
/** Writes past Node's response, which would keep the answer in order. */
const sayRaw =
  (head: string, what: string, most = ENDLESS): Way =>
  (response) => {
    const before = `HTTP/1.1 200 OK\r\nContent-Type: ${response.getHeader('Content-Type')}\r\n${head}`
    if (response.socket) pour(response.socket, what, { before, most })
  }

/** Fewer files than a skill may have. With 45 MB each they are far too much for one. */
const VAST_FILES = Array.from({ length: 400 }, (_, n) => ({
  path: n ? `${n}.txt` : 'SKILL.md',
  type: 'blob',
}))

const ways = {
  'endless-text': say('x'),
  'endless-json': say('x', '{"a":"'),
  'endless-list': say('{},', '['),
  'endless-depth': say('['),
  'endless-event': sayEvents('x', 'data: '),
  'endless-events': sayEvents('data: {}\n\n'),
  'endless-lines': sayEvents('data: x\n'),
  'endless-head': sayRaw('', 'X-More: x\r\n'),
  'endless-failure': (response) => pour(response.writeHead(500), 'x'),
  // Some hundred thousand chunks of one byte keep the reader as busy as a gigabyte in whole pieces.
  'single-bytes': sayRaw('Transfer-Encoding: chunked\r\n\r\n', '1\r\nx\r\n', 2 * MB),
  'packed-text': (response) => pour(response.writeHead(200, { 'Content-Encoding': 'gzip' }), BLANKS),
  'more-than-said': sayRaw('Content-Length: 10\r\n\r\n', 'x'),
  'less-than-said': ({ socket }) => socket?.end('HTTP/1.1 200 OK\r\nContent-Length: 1000000000000\r\n\r\nx'),
  'deep-json': (response) => response.end(`${'['.repeat(MB)}${']'.repeat(MB)}`),
  'wrong-types': (response) =>
    response.end(
      JSON.stringify({
        success: 7,
        data: null,
        skills: {},
        tree: [null, 7, { path: {} }],
        files: [null],
        ok: true,
        result: [null],
      }),
    ),
  'vast-files': (response) => {
    if (response.req.url?.includes('/git/trees/')) response.end(JSON.stringify({ tree: VAST_FILES }))
    else pour(response, 'x', { most: 45 * MB })
  },
  'round-trip': (response) => response.writeHead(302, { Location: response.req.url }).end(),
  nothing: (response) => response.end(),
  'hang-up': (response) => response.destroy(),
  silence: () => undefined,
} satisfies Record<string, Way>

export type WebWay = keyof typeof ways
export const WEB_WAYS = Object.keys(ways) as WebWay[]

export function answerOddly(way: WebWay, response: ServerResponse): void {
  // The reader may hang up at any moment.
  response.on('error', () => undefined)
  response.req.resume()
  // The content type is always the one that was asked for.
  const [type] = response.req.headers.accept?.replace('image/*', 'image/png').match(/^[\w-]+\/[\w-]+/) ?? []
  response.setHeader('Content-Type', type ?? 'text/plain')
  const answer: Way = ways[way]
  answer(response)
}

export interface OddWebServer extends OpenServer {
  /** The address at which it is odd in this way. */
  at(way: WebWay): string
  /** A server of the Model Context Protocol that greets as it should, and is odd from then on. */
  mcpAt(way: WebWay): string
}

export async function startOddWebServer(): Promise<OddWebServer> {
  let turn = 0
  const server = createServer(async (request, response) => {
    const [, first = '', second = ''] = request.url?.split('/') ?? []
    if (first === 'mcp' && (await greet(request, response))) return
    const named = WEB_WAYS.find((way) => way === (first === 'mcp' ? second : first))
    answerOddly(named ?? (WEB_WAYS[turn++ % WEB_WAYS.length] as WebWay), response)
  })
  server.on('clientError', (_error, socket) => socket.destroy())
  const open = await listen(server)
  return {
    ...open,
    at: (way) => `${open.address}/${way}`,
    mcpAt: (way) => `${open.address}/mcp/${way}`,
  }
}

async function greet(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  if (request.method !== 'POST') return false
  const { id, method, params } = JSON.parse(await text(request))
  if (method !== 'initialize') {
    if (id === undefined) response.writeHead(202).end()
    return id === undefined
  }
  const { protocolVersion } = params
  const result = { protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 'odd', version: '1' } }
  response.writeHead(200, { 'Content-Type': 'application/json' })
  response.end(JSON.stringify({ jsonrpc: '2.0', id, result }))
  return true
}
