/** Puts a diagram on the clipboard as a picture, or as its text where the system takes no picture. */
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { toBase64 } from '../../../base/to-base64.ts'
import { drawPicture } from './diagram-picture.ts'

export async function copyMermaidToClipboard(source: string, svg: string): Promise<'image' | 'text'> {
  try {
    const picture = await drawPicture(svg)
    const answer = await ipcClient.invoke('ClipboardService.writeImage', { data: await toBase64(picture) })
    // When an ordinary browser shows the page, the host has no window to copy from, and the page does it by itself.
    if ('error' in answer) await navigator.clipboard.write([new ClipboardItem({ [picture.type]: picture })])
    return 'image'
  } catch (error) {
    console.warn('[Mermaid] The picture was not taken:', error)
  }
  await navigator.clipboard.writeText(source)
  return 'text'
}
