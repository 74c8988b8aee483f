/** Pictures from outside, which the page cannot load by itself. */
import type { Host } from '../host.ts'
import { describeFailure } from '../http/failure.ts'
import { fetchFile } from '../http/fetch-file.ts'

const LARGEST_BYTES = 20 * 1024 * 1024
const LONGEST_MS = 30_000

export function registerPictureHandlers({ channel }: Host): void {
  channel.serve('PictureService', {
    async fetchPicture({ url }, signal) {
      const limit = AbortSignal.timeout(LONGEST_MS)
      try {
        const { data, mediaType } = await fetchFile(url, {
          accept: 'image/*',
          largest: LARGEST_BYTES,
          refuse: (mediaType) =>
            mediaType.startsWith('image/') ? undefined : 'There is no picture at this address.',
          isSeen: true,
          signal: AbortSignal.any([signal, limit]),
        })
        return { data, mediaType }
      } catch (error) {
        return { error: limit.aborted ? 'The server takes too long to answer.' : describeFailure(error) }
      }
    },
  })
}
