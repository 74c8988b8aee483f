/** Puts a diagram on the clipboard as a picture, or as its text where the system takes no picture. */
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { drawPicture } from './diagram-picture.ts'

export async function copyMermaidToClipboard(source: string, svg: string): Promise<'image' | 'text'> {
  try {
    const picture = await drawPicture(svg)
    const answer = await ipcClient.invoke('ClipboardService.writeImage', { data: await toBase64(picture) })
    if (!('error' in answer)) return 'image'
    console.warn('[Mermaid] The picture was not taken:', answer.error)
  } catch (error) {
    console.warn('[Mermaid] The picture could not be made:', error)
  }
  await navigator.clipboard.writeText(source)
  return 'text'
}

async function toBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let binary = ''
  // Piece by piece, since a call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 8192)
    binary += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(binary)
}
