/** Pictures from outside, which the page cannot load by itself. */
import type { Picture } from '#shared/services/pictures.ts'
import type { Host } from '../host.ts'
import { describeFailure } from '../http/failure.ts'
import { isInternal } from '../http/internal-address.ts'
import { readBody } from '../http/read-body.ts'
import { send } from '../http/send.ts'

const LARGEST_BYTES = 20 * 1024 * 1024
const LONGEST_MS = 30_000
const MOST_REDIRECTS = 5

export function registerPictureHandlers({ channel }: Host): void {
  channel.serve('PictureService', {
    async fetchPicture({ url }, signal) {
      const limit = AbortSignal.timeout(LONGEST_MS)
      try {
        return await fetchPicture(url, AbortSignal.any([signal, limit]))
      } catch (error) {
        return { error: limit.aborted ? 'The server takes too long to answer.' : describeFailure(error) }
      }
    },
  })
}

async function fetchPicture(url: string, signal: AbortSignal): Promise<Picture> {
  let address = parseAddress(url)
  // The user saw which server the picture comes from; only such a choice may lead into their own network.
  const mayBeInternal = await isInternal(address)
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const request = {
      url: address.href,
      method: 'GET',
      headers: { Accept: 'image/*', 'User-Agent': 'Zenthari' },
    }
    const limits = { signal, silenceMs: LONGEST_MS, onSilence: () => undefined }
    const { statusCode, headers, body } = await send({ ...request, useSystemProxy: true }, limits)
    if (statusCode < 300 && statusCode >= 200) {
      const mediaType = headers['content-type']?.match(/^image\/[\w.+-]+/i)?.[0]
      if (mediaType) return { data: await readBody(body, LARGEST_BYTES), mediaType: mediaType.toLowerCase() }
    }
    // Nobody reads this answer, and its connection would stay open.
    body.on('error', () => undefined).destroy()
    if (statusCode >= 400) throw new Error(`The server answered with status ${statusCode}.`)
    if (!headers.location) throw new Error('There is no picture at this address.')
    address = parseAddress(headers.location, address.href)
    if (!mayBeInternal && (await isInternal(address)))
      throw new Error('The server of this picture points to an address within your own network.')
  }
  throw new Error('The server points from one address to the next without an end.')
}

function parseAddress(text: string, base?: string): URL {
  const address = URL.parse(text, base)
  if (address && ['http:', 'https:'].includes(address.protocol)) return address
  throw new Error('Pictures load from http and https addresses only.')
}
