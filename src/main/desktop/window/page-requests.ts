/** What the page cannot do by itself and the browser does for it at the host's word. */
import { OFFERED_FILES } from '#shared/services/main-window.ts'
import type { DevToolsSession } from '../browser/browser.ts'

export async function getFilePath(page: DevToolsSession, offer: string): Promise<string | null> {
  const expression = `globalThis.${OFFERED_FILES}?.get(${JSON.stringify(offer)})`
  const { result: file } = await page.send('Runtime.evaluate', { expression, objectGroup: 'offered files' })
  if (!file.objectId) return null
  const { path } = await page.send('DOM.getFileInfo', { objectId: file.objectId })
  await page.send('Runtime.releaseObjectGroup', { objectGroup: 'offered files' })
  return path || null
}

export async function copyImage(page: DevToolsSession, png: Uint8Array): Promise<void> {
  const data = JSON.stringify(Buffer.from(png).toString('base64'))
  // Only a page with the focus may write to the clipboard, and the user may have gone on to another window.
  await page.send('Emulation.setFocusEmulationEnabled', { enabled: true })
  try {
    const { exceptionDetails } = await page.send('Runtime.evaluate', {
      expression: `
        navigator.clipboard.write([
          new ClipboardItem({
            'image/png': new Blob([Uint8Array.from(atob(${data}), (byte) => byte.charCodeAt())], { type: 'image/png' })
          })
        ])`,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  } finally {
    await page.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  }
}
