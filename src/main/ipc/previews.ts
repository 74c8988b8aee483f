/*
 * Connects the page with `previews`: calls open, feed and close a preview by its address, and
 * events carry its missing files, used files and questions to the page. The page answers those
 * through `loadMissing` and `answer`.
 */
import { errorMessage } from '#shared/error-message.ts'
import type { Host } from '../host.ts'

export function registerPreviewHandlers({ channel, previews }: Host): void {
  channel.serve('PreviewService', {
    async open(request) {
      try {
        // `SshService` tells `previews` how files on servers are read.
        if (request.connectionId) await channel.whenLoaded('SshService')
        return { address: await previews.open(request) }
      } catch (error) {
        return { error: errorMessage(error) }
      }
    },
    async loadMissing({ address }, signal) {
      try {
        // If `needsOf` finds nothing for the address, nothing is loaded and the answer is still a
        // success.
        await previews.needsOf(address)?.load(signal)
        return { success: true }
      } catch (error) {
        return { error: errorMessage(error) }
      }
    },
    answer({ address, value }) {
      previews.needsOf(address)?.answer(value)
      return { success: true }
    },
    close({ address }) {
      previews.close(address)
      return { success: true }
    },
  })
  previews.listen({
    onMissing: (address, files) => channel.emit('PreviewService.missing', { address, files }),
    onUsed: (address, path) => channel.emit('PreviewService.used', { address, path }),
    onQuestion: (address, question) => channel.emit('PreviewService.question', { address, question }),
  })
  // A page that has left can no longer close its previews, so all of them are closed for it.
  channel.onPageLeft(previews.closeAll)
}
