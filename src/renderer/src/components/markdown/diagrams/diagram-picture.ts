/**
 * Makes a picture of a diagram. Its shapes are drawn from the SVG, its texts by hand: an image knows none of the page's
 * fonts, and fonts that are put into it come only after it is drawn.
 */
import { diagramStyle } from './theme.ts'

const SMALLEST_SCALE = 2
const WITHOUT_SIZE = { width: 300, height: 150 }

export async function drawPicture(svg: string): Promise<Blob> {
  const { shapes, texts, width, height } = takeApart(svg)
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(shapes)}`
  await image.decode()

  const scale = Math.max(devicePixelRatio || 1, SMALLEST_SCALE)
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('There is no canvas to draw on.')
  context.fillStyle = getComputedStyle(document.body).backgroundColor
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  for (const { text, font, colour, place, x, y } of texts) {
    context.setTransform(new DOMMatrix().scale(scale).multiply(place))
    context.font = font
    context.fillStyle = colour
    context.fillText(text, x, y)
  }
  return canvas.convertToBlob({ type: 'image/png' })
}

/**
 * Puts the drawing into the page for a moment, where the browser tells the colours of the theme and the place of each text.
 */
function takeApart(svg: string) {
  const holder = document.createElement('div')
  holder.style.cssText = 'position: fixed; visibility: hidden'
  for (const [name, value] of Object.entries(diagramStyle)) holder.style.setProperty(name, value)
  // `svg` is the drawing that the page shows, and so it is clean already.
  holder.innerHTML = svg
  document.body.append(holder)
  try {
    const root = holder.querySelector('svg')
    if (!root) throw new Error('The diagram is not drawn.')
    const { width, height } = readSize(root)
    root.setAttribute('width', String(width))
    root.setAttribute('height', String(height))
    root.style.maxWidth = 'none'
    const texts = [...root.querySelectorAll('text')].flatMap(readText)
    for (const element of root.querySelectorAll<SVGElement>('*')) keepColours(element)
    for (const text of root.querySelectorAll('text')) text.remove()
    root.style.visibility = 'visible'
    return { shapes: new XMLSerializer().serializeToString(root), texts, width, height }
  } finally {
    holder.remove()
  }
}

function readText(element: SVGTextElement) {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const pieces = []
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const parent = node.parentElement
    const place = element.getCTM()
    if (!(parent instanceof SVGTextContentElement) || !node.textContent?.trim() || !place) continue
    const { fontStyle, fontWeight, fontSize, fontFamily, fill } = getComputedStyle(parent)
    const { x, y } = parent.getStartPositionOfChar(lengthBefore(node, parent))
    const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`
    pieces.push({ text: node.textContent, font, colour: fill, place, x, y })
  }
  return pieces
}

function lengthBefore(node: Node, parent: Element): number {
  const before = document.createRange()
  before.setStart(parent, 0)
  before.setEndBefore(node)
  return before.toString().length
}

/** Writes the colours into the element, since an image knows none of the page's variables. */
function keepColours(element: SVGElement): void {
  const { fill, stroke } = getComputedStyle(element)
  element.style.fill = fill
  element.style.stroke = stroke
}

function readSize(svg: Pick<Element, 'getAttribute'>): { width: number; height: number } {
  const read = (name: string) => svg.getAttribute(name)
  let [width, height] = [read('width'), read('height')].map((size) =>
    size?.endsWith('%') ? 0 : Number.parseFloat(size ?? ''),
  )
  const box = (read('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  if (!(width && height && width > 1 && height > 1) && box.length === 4) [, , width, height] = box
  return {
    width: Math.max(1, Math.ceil(width || WITHOUT_SIZE.width)),
    height: Math.max(1, Math.ceil(height || WITHOUT_SIZE.height)),
  }
}
