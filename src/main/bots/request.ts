/** How bots ask their platforms. */
import { parseForeignJson } from '../foreign-json.ts'
import { limitSilence } from '../http/exchange.ts'
import { describeFailure, isSetUpFailure } from '../http/failure.ts'
import { lookUpPublic } from '../http/public-address.ts'
import { readBody } from '../http/read-body.ts'
import { send } from '../http/send.ts'
import { Failing, NotYet, OwnerNeeded, Unreachable } from './failures.ts'

const MOST_BYTES = 50 * 1024 * 1024

export interface PlatformRequest {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH'
  headers?: Record<string, string>
  /** Sent as JSON. */
  json?: unknown
  bytes?: Uint8Array
  silenceMs?: number
  mostBytes?: number
  signal?: AbortSignal
  /** The same twice does no harm, as with whatever is only read. */
  mayRepeat?: boolean
  /** The host's name may only lead to addresses that are open to everybody. */
  onlyOutside?: boolean
}

export interface PlatformAnswer {
  status: number
  headers: Record<string, string | string[] | undefined>
  body: Buffer<ArrayBuffer>
}

/**
 * Sends a request. Fails with `NotYet` when it can be sent again. After other failures nobody knows whether it has arrived,
 * and a second one could show a message twice.
 */
export async function ask(request: PlatformRequest): Promise<PlatformAnswer> {
  const { url, method = 'GET', headers = {}, json, bytes, silenceMs = 15_000, onlyOutside } = request
  const { mayRepeat = method === 'GET', mostBytes = MOST_BYTES, signal } = request
  const { limits, silence } = limitSilence(silenceMs, signal)
  let isUnsent = false
  const body = json === undefined ? bytes : JSON.stringify(json)
  const outgoing = {
    url,
    method,
    headers: {
      // WhatsApp gives no picture to a nameless client.
      'User-Agent': 'Zenthari',
      ...(json !== undefined && { 'Content-Type': 'application/json; charset=utf-8' }),
      ...headers,
    },
    ...(body !== undefined && { body }),
    useSystemProxy: true,
  }
  try {
    const answer = await send(outgoing, {
      ...limits,
      lookup: onlyOutside ? lookUpPublic : undefined,
      // A request that must not be repeated gets a new connection: on one that was kept open, nobody could tell whether it
      // has set out.
      isAlone: !mayRepeat,
      onUnsent: () => {
        isUnsent = true
      },
    })
    return {
      status: answer.statusCode,
      headers: answer.headers,
      body: await readBody(answer.body, mostBytes),
    }
  } catch (error) {
    const reason = silence.aborted ? `Request timed out (${silenceMs / 1000}s)` : describeFailure(error)
    // The request could not even be built, for example because the key has a letter that no header takes.
    if (isSetUpFailure(error)) throw new OwnerNeeded(reason)
    if (isUnsent) throw new Unreachable(`${new URL(url).host} cannot be reached: ${reason}`)
    throw mayRepeat ? new Failing(reason) : new Error(reason, { cause: error })
  }
}

/** How far the clock of this machine is ahead of each server's: with a wrong time zone, each message would seem hours old. */
const aheadMs = new Map<string, number>()

/**
 * Converts a time of the platform's clock, in milliseconds, to the clock of this machine. Stays 0 where the platform tells
 * no time.
 */
export const toOwnTime = (address: string, time: number) =>
  time ? time + (aheadMs.get(new URL(address).host) ?? 0) : 0

/** The answer's JSON, whatever its status. */
export async function askJson<Answer>(request: PlatformRequest): Promise<Answer & { status: number }> {
  const { status, headers, body } = await ask(request)
  const text = body.toString()
  aheadMs.set(new URL(request.url).host, Date.now() - (Date.parse(String(headers.date)) || Date.now()))
  const { method = 'GET', mayRepeat = method === 'GET' } = request
  if (status >= 500 && mayRepeat) throw new Failing(`The platform answers with status ${status}.`)
  if (status === 429) throw new NotYet(readReason(text) ?? 'Too many requests', readWait(headers, text))
  try {
    return { ...Object(parseForeignJson(text)), status }
  } catch (error) {
    throw new Error(`The platform answered with status ${status} and no JSON.`, { cause: error })
  }
}

/** Why the platform refuses, in its own words. */
const readReason = (text: string) => text.match(/"(?:description|message|msg)":\s*"([^"]+)"/)?.[1]

/**
 * How long the platform wants to be left alone. Telegram and Discord say it in the body, the others in a header, and all of
 * them in seconds.
 */
function readWait(headers: PlatformAnswer['headers'], text: string): number | undefined {
  const seconds = Number(text.match(/"retry_after":\s*([\d.]+)/)?.[1] ?? headers['retry-after'])
  return seconds ? seconds * 1000 : undefined
}

/** The address of a platform's interface. It can be set, for example for one behind a gateway of the user's own. */
export const addressOf = (name: string, address: string) =>
  (process.env[`${name}_URL`] || address).replace(/\/+$/, '')
