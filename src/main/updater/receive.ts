import { send } from '../http/send.ts'

/** A computer that slept, or lost its network, would otherwise wait for ever. */
const LONGEST_SILENCE_MS = 30_000

/** Hands on one file of a server, piece by piece; answers false when the server has no such file. */
export async function receive(
  url: URL,
  take: (piece: Buffer) => unknown,
  longestSilence = LONGEST_SILENCE_MS,
): Promise<boolean> {
  if (url.protocol !== 'https:' && !isThisMachine(url))
    throw new Error(`Updates come over https only, and not from ${url.origin}.`)
  const stop = new AbortController()
  const giveUp = () => stop.abort()
  let timer = setTimeout(giveUp, longestSilence)
  try {
    const request = { url: url.href, method: 'GET', headers: { 'User-Agent': 'Zenthari' } }
    // Through a proxy nobody else looks at the time.
    const limits = { signal: stop.signal, silenceMs: 0, onSilence: giveUp }
    const { statusCode, body } = await send({ ...request, useSystemProxy: true }, limits)
    // What is thrown away below ends with a failure of its own, which nobody waits for.
    body.on('error', () => undefined)
    if (statusCode === 404) return false
    // Whoever can lead elsewhere from there need not be who publishes the releases.
    if (statusCode >= 300 && statusCode < 400)
      throw new Error('The server points to another address. Nothing is installed from there.')
    if (statusCode !== 200) throw new Error(`The server answered with status ${statusCode}.`)
    for await (const piece of body) {
      clearTimeout(timer)
      await take(piece)
      timer = setTimeout(giveUp, longestSilence)
    }
    return true
  } catch (error) {
    if (!stop.signal.aborted) throw error
    throw new Error(`The server has sent nothing for ${Math.round(longestSilence / 1000)} seconds.`)
  } finally {
    clearTimeout(timer)
    stop.abort()
  }
}

const isThisMachine = ({ protocol, hostname }: URL) =>
  protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
