/** Loads a file from an address outside that the user has agreed to. */
import { type Limits, limitSilence } from './exchange.ts'
import { findProxy } from './find-proxy.ts'
import { isInternal, lookUpOutside } from './internal-address.ts'
import { readBody } from './read-body.ts'
import { findNextAddress } from './redirection.ts'
import { send } from './send.ts'

export interface FetchedFile {
  data: Buffer<ArrayBuffer>
  /** Such as "image/png". */
  mediaType: string
  /** Where the file was found, after all redirections. */
  address: string
}

export interface FetchOptions {
  accept: string
  largest: number
  /** Answers what is wrong with a file of another kind. */
  refuse?(mediaType: string): string | undefined
  /** True when the user has seen the server's name and chosen to load from it. Only then may it lie in their own network. */
  isSeen: boolean
  signal: AbortSignal
}

const LONGEST_SILENCE_MS = 30_000
const MOST_REDIRECTS = 5

export async function fetchFile(url: string, options: FetchOptions): Promise<FetchedFile> {
  const { limits, silence } = limitSilence(LONGEST_SILENCE_MS, options.signal)
  try {
    return await follow(url, options, limits)
  } catch (error) {
    throw silence.aborted ? new Error('The server takes too long to answer.') : error
  }
}

async function follow(
  url: string,
  { accept, largest, refuse, isSeen }: FetchOptions,
  limits: Limits,
): Promise<FetchedFile> {
  let address = parseAddress(url)
  let mayBeInternal = isSeen && (await isInternal(address))
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (!mayBeInternal && (await isInternal(address)))
      throw new Error(`${URL.parse(url)?.host} points to an address within your own network.`)
    const request = {
      url: address.href,
      method: 'GET',
      headers: { Accept: accept, 'User-Agent': 'Zenthari' },
    }
    // By now the name may mean another address, so it is checked again while connecting. A proxy looks it up by itself, on a
    // machine of its own.
    const isOpen = mayBeInternal || (await findProxy(address)) !== undefined
    const { statusCode, headers, body } = await send(
      { ...request, useSystemProxy: true },
      { ...limits, lookup: isOpen ? undefined : lookUpOutside },
    )
    if (statusCode < 300 && statusCode >= 200) {
      const mediaType = headers['content-type']?.match(/^[\w.+-]+\/[\w.+-]+/)?.[0].toLowerCase() ?? ''
      const refusal = refuse?.(mediaType)
      if (!refusal) return { data: await readBody(body, largest), mediaType, address: address.href }
      body.on('error', () => undefined).destroy()
      throw new Error(refusal)
    }
    // Nobody reads this answer, and its connection would stay open.
    body.on('error', () => undefined).destroy()
    if (statusCode >= 400) throw new Error(`The server answered with status ${statusCode}.`)
    const next = findNextAddress(headers, address)
    if (!next) throw new Error('There is nothing at this address.')
    // After a redirection from https to http, no certificate says any more whose server it is, so it must not be an
    // internal one.
    if (address.protocol === 'https:' && next.protocol !== 'https:') mayBeInternal = false
    address = parseAddress(next.href)
  }
  throw new Error('The server points from one address to the next without an end.')
}

function parseAddress(text: string): URL {
  const address = URL.parse(text)
  if (address && ['http:', 'https:'].includes(address.protocol)) return address
  throw new Error('Files load from http and https addresses only.')
}
