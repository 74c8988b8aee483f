import type { PluginImage } from '#shared/services/bots.ts'
import { ask, type PlatformRequest } from './request.ts'

/** As many as anybody sends at once. */
const MOST_PICTURES = 20
/** For all pictures of one message together. The page makes them smaller. */
const MOST_BYTES = 50 * 1024 * 1024

/** A picture that cannot be had is told in the text, so that the agent does not speak as if there were none. */
export async function readPictures(
  keys: string[],
  find: (key: string) => PlatformRequest | Promise<PlatformRequest>,
): Promise<{ images: PluginImage[]; notes: string[] }> {
  const images: PluginImage[] = []
  const notes: string[] = []
  let bytesLeft = MOST_BYTES
  for (const key of keys.slice(0, MOST_PICTURES)) {
    try {
      const { status, headers, body } = await ask({
        silenceMs: 30_000,
        mostBytes: bytesLeft,
        ...(await find(key)),
      })
      const told = String(headers['content-type'] ?? '')
      // Some platforms answer a failure with status 200 and a text.
      if (status !== 200 || /json|^text\//i.test(told))
        throw new Error(`HTTP ${status}: ${String(body.subarray(0, 200))}`)
      const mediaType = told.match(/^image\/[\w.+-]+/i)?.[0] ?? 'image/png'
      bytesLeft -= body.length
      images.push({ base64: body.toString('base64'), mediaType: mediaType.toLowerCase() })
    } catch (error) {
      console.warn('[Plugins] A picture could not be fetched:', error)
      notes.push(`[User sent an image but download failed: ${key}]`)
    }
  }
  return { images, notes }
}

/** True for the pictures that models read. Those of other types count as files. */
export const isPicture = (mediaType = '') => /^image\/(png|jpe?g|gif|webp)\b/i.test(mediaType)
