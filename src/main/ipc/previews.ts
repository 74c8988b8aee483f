import type { Host } from '../host.ts'

export function registerPreviewHandlers({ channel, previews }: Host): void {
  channel.serve('PreviewService', {
    open: (request) => ({ address: previews.open(request) }),
    close({ address }) {
      previews.close(address)
      return { success: true }
    },
  })
  channel.onPageLeft(previews.closeAll)
}
