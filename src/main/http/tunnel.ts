/** A connection to a server that goes through a proxy, for whatever is spoken over it. */
import { once } from 'node:events'
import { request as requestHttps } from 'node:https'
import { connect, isIP, type Socket } from 'node:net'
import querystring from 'node:querystring'
import type { Duplex } from 'node:stream'
import type { ExchangeWords } from '#shared/services/api-proxy.ts'
import { describeFailure } from './failure.ts'
import { request as requestHttp } from './node-http.ts'

export interface Target {
  host: string
  port: number
}

/**
 * Routers forget a connection that is silent for minutes, and a network that has changed tells nobody: an answer that takes
 * long would be waited for in vain. Node does the same for the connections that it opens itself.
 */
const SIGN_OF_LIFE_MS = 1000

export async function openTunnel(proxy: string, target: Target, signal: AbortSignal): Promise<Duplex> {
  const address = new URL(proxy)
  const place = `${isIP(target.host) === 6 ? `[${target.host}]` : target.host}:${target.port}`
  try {
    const opened = address.protocol.startsWith('socks')
      ? openBySocks(address, target, signal)
      : openByHttp(address, place, signal)
    return (await opened).setKeepAlive(true, SIGN_OF_LIFE_MS)
  } catch (error) {
    throw refusedBy(address, place, signal.aborted ? new Error('it does not answer') : error)
  }
}

/** Says that it was the proxy: one that is switched off would else look like a server that is. */
export function refusedBy(proxy: URL, place: string, error: unknown): Error {
  const message = `The proxy ${proxy.host} does not connect to ${place}: ${describeFailure(error)}`
  return Object.assign(new Error(message, { cause: error }), {
    code: Object(error).code,
    words: { reason: 'proxyFailed' } satisfies ExchangeWords,
  })
}

/** The value of "Authorization" for an address that names a user, or of "Proxy-Authorization" for such a proxy. */
export function authorizationFor({ username, password }: URL): string | undefined {
  if (!username) return undefined
  // `unescape` leaves a "%" that stands for itself, as in a password that was typed as it is.
  const login = [username, password].map(querystring.unescape).join(':')
  return `Basic ${Buffer.from(login).toString('base64')}`
}

async function openByHttp(proxy: URL, place: string, signal: AbortSignal): Promise<Socket> {
  const authorization = authorizationFor(proxy)
  const headers = { Host: place, ...(authorization && { 'Proxy-Authorization': authorization }) }
  const open = proxy.protocol === 'https:' ? requestHttps : requestHttp
  const request = open(proxy.origin, { method: 'CONNECT', path: place, headers, agent: false, signal })
  request.end()
  const [{ statusCode }, socket, head] = await once(request, 'connect')
  if (statusCode < 200 || statusCode > 299) {
    socket.destroy()
    throw new Error(`status ${statusCode}`)
  }
  if (head.length) socket.unshift(head)
  return socket
}

const NO_LOGIN = 0
const LOGIN = 2
const REFUSALS = [
  'it has failed',
  'its rules forbid it',
  'the network cannot be reached',
  'the server cannot be reached',
  'the connection was refused',
]

/** Speaks SOCKS 5, and leaves it to the proxy to look up names. */
async function openBySocks(proxy: URL, { host, port }: Target, signal: AbortSignal): Promise<Socket> {
  const socket = connect(Number(proxy.port) || 1080, proxy.hostname.replace(/^\[|\]$/g, ''))
  try {
    await once(socket, 'connect', { signal })
    const methods = proxy.username ? [NO_LOGIN, LOGIN] : [NO_LOGIN]
    socket.write(Uint8Array.of(5, methods.length, ...methods))
    const [, method] = await read(socket, 2, signal)
    if (method === LOGIN) {
      const login = [proxy.username, proxy.password].map((text) => withLength(querystring.unescape(text)))
      socket.write(Buffer.concat([Uint8Array.of(1), ...login]))
      const [, refusal] = await read(socket, 2, signal)
      if (refusal) throw new Error('it does not accept the login')
    } else if (method !== NO_LOGIN) throw new Error('it wants another login')

    socket.write(
      Buffer.concat([Uint8Array.of(5, 1, 0), addressOf(host), Uint8Array.of(port >> 8, port & 255)]),
    )
    const [, refusal = 0, , kind] = await read(socket, 4, signal)
    if (refusal) throw new Error(REFUSALS[refusal - 1] ?? `reason ${refusal}`)
    // The answer ends with the address from which the proxy connects, which is of no use here but has to be read.
    const [length = 0] = kind === 3 ? await read(socket, 1, signal) : [kind === 4 ? 16 : 4]
    await read(socket, length + 2, signal)
    return socket
  } catch (error) {
    socket.on('error', () => undefined).destroy()
    throw error
  }
}

function addressOf(host: string): Uint8Array {
  if (isIP(host) === 4) return Uint8Array.of(1, ...host.split('.').map(Number))
  return Buffer.concat([Uint8Array.of(3), withLength(host)])
}

function withLength(text: string): Uint8Array {
  const bytes = Buffer.from(text)
  return Buffer.concat([Uint8Array.of(bytes.length), bytes])
}

async function read(socket: Socket, count: number, signal: AbortSignal): Promise<Buffer> {
  let bytes = Buffer.alloc(0)
  for (;;) {
    // Takes all that is there, even when it is too little: with something left, "readable" would come again at once, for
    // ever, and nothing else would have its turn.
    const piece: Buffer | null = socket.read(Math.min(count - bytes.length, socket.readableLength))
    if (piece) bytes = Buffer.concat([bytes, piece])
    if (bytes.length === count) return bytes
    if (socket.readableEnded || socket.destroyed) throw new Error('it has closed the connection')
    await once(socket, 'readable', { signal })
  }
}
