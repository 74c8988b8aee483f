/*
 * Takes an image as base64 text, hands its bytes to the desktop for copying, and answers a failure
 * as a result in place of throwing it.
 */
import { errorMessage } from '#shared/error-message.ts'
import type { Host } from '../host.ts'

export function registerClipboardHandlers({ channel, desktop }: Host): void {
  channel.serve('ClipboardService', {
    async writeImage({ data }) {
      try {
        await desktop.copyImage(Buffer.from(data, 'base64'))
        return { success: true }
      } catch (error) {
        return { success: false, error: errorMessage(error) }
      }
    },
  })
}
