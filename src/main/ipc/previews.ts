import { errorMessage } from '#shared/error-message.ts'
import type { Host } from '../host.ts'

export function registerPreviewHandlers({ channel, previews }: Host): void {
  channel.serve('PreviewService', {
    async open(request) {
      try {
        // It knows how the files of its connections are read.
        if (request.connectionId) await channel.whenLoaded('SshService')
        return { address: await previews.open(request) }
      } catch (error) {
        return { error: errorMessage(error) }
      }
    },
    close({ address }) {
      previews.close(address)
      return { success: true }
    },
  })
  channel.onPageLeft(previews.closeAll)
}
