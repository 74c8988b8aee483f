/** Pictures from outside, which the page cannot load by itself. */
import { findPictureType } from '#shared/picture-type.ts'
import type { Host } from '../host.ts'
import { describeFailure } from '../http/failure.ts'
import { fetchFile } from '../http/fetch-file.ts'

const LARGEST_BYTES = 20 * 1024 * 1024
/** Over a slow line a large picture takes minutes. Nobody waits for longer than this. */
const LONGEST_MS = 300_000
const NO_PICTURE = 'There is no picture at this address.'

/** Many file stores send these types for every file that they were given without one. */
const isUntold = (mediaType: string) =>
  ['', 'application/octet-stream', 'binary/octet-stream'].includes(mediaType)

export function registerPictureHandlers({ channel }: Host): void {
  channel.serve('PictureService', {
    async fetchPicture({ url }, signal) {
      const limit = AbortSignal.timeout(LONGEST_MS)
      try {
        const { data, mediaType: told } = await fetchFile(url, {
          accept: 'image/*',
          largest: LARGEST_BYTES,
          refuse: (mediaType) =>
            mediaType.startsWith('image/') || isUntold(mediaType) ? undefined : NO_PICTURE,
          isSeen: true,
          signal: AbortSignal.any([signal, limit]),
        })
        const mediaType = isUntold(told) ? findPictureType(data.toString('base64', 0, 12)) : told
        return mediaType ? { data, mediaType } : { error: NO_PICTURE }
      } catch (error) {
        return { error: limit.aborted ? 'The server takes too long to answer.' : describeFailure(error) }
      }
    },
  })
}
