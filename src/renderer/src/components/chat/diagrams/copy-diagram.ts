/** Puts a diagram on the clipboard as a picture, or as its text where the system takes no picture. */
import { ipcClient } from '../../../lib/ipc/ipc-client.ts'
import { embedFonts } from './embed-fonts.ts'
import { readDiagramStyle } from './theme.ts'
import { toBase64 } from './to-base64.ts'

/**
 * Screens with a lower pixel ratio still give a sharp picture: at a ratio of 1, a diagram of 400
 * by 200 becomes 800 by 400 pixels.
 */
const SMALLEST_SCALE = 2
const WITHOUT_SIZE = { width: 300, height: 150 }

/**
 * Tells the caller which form reached the clipboard. A drawing that fails and an answer with an
 * error both end in copying the source; only if that fails too does the promise reject.
 */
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

async function drawPicture(svg: string): Promise<Blob> {
  const { text, width, height } = await prepareForImage(svg)
  const image = new Image()
  // Without the encoding, a "#" in a colour would begin the URL's fragment and cut the picture
  // off.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`
  await image.decode()

  const scale = Math.max(devicePixelRatio || 1, SMALLEST_SCALE)
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('There is no canvas to draw on.')
  // The canvas starts transparent, so the page's background is painted first; painted later, it
  // would cover the diagram.
  context.fillStyle = getComputedStyle(document.body).backgroundColor
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.convertToBlob({ type: 'image/png' })
}

/** An image stands alone: it needs its size in pixels, and knows no font of the page. */
async function prepareForImage(svg: string) {
  // The HTML parser accepts markup that is not well-formed XML, such as a bare `<br>` in a label;
  // the serializer then writes the XML that an image needs.
  const root = new DOMParser().parseFromString(svg, 'text/html').querySelector('svg')
  if (!root) throw new Error('The diagram is not drawn.')
  const { width, height } = readSize(root)
  root.setAttribute('xmlns', 'http://www.w3.org/2000/svg')
  root.setAttribute('width', String(width))
  root.setAttribute('height', String(height))
  for (const [name, value] of Object.entries(readDiagramStyle())) root.style.setProperty(name, value)
  const style = document.createElementNS('http://www.w3.org/2000/svg', 'style')
  style.textContent = await embedFonts(root.textContent ?? '')
  root.prepend(style)
  return { text: new XMLSerializer().serializeToString(root), width, height }
}

/**
 * A size in percent counts as missing: width "100%" with the viewBox "0 0 640.5 320" gives 641 by
 * 320.
 */
export function readSize(svg: Pick<Element, 'getAttribute'>): { width: number; height: number } {
  const read = (name: string) => svg.getAttribute(name)
  let [width, height] = [read('width'), read('height')].map((size) =>
    size?.endsWith('%') ? 0 : Number.parseFloat(size ?? ''),
  )
  const box = (read('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  // Both sides come from the box as soon as one attribute is unusable, which keeps the
  // proportions. A missing viewBox splits into one entry, fails the length check and leaves the
  // default size.
  if (!(width && height && width > 1 && height > 1) && box.length === 4) [, , width, height] = box
  return {
    width: Math.max(1, Math.ceil(width || WITHOUT_SIZE.width)),
    height: Math.max(1, Math.ceil(height || WITHOUT_SIZE.height)),
  }
}
