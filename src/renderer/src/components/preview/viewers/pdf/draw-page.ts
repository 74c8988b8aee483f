import type { PageViewport, PDFPageProxy } from 'pdfjs-dist'
import { AnnotationMode, TextLayer } from 'pdfjs-dist'

/** What one page may take of the memory, at four bytes for each pixel; a file may claim any size. */
const MOST_PIXELS = 16_000_000
const LONGEST_SIDE = 16_000

export interface Drawing {
  /** Resolves once the page is there, and fails when it cannot be drawn. */
  isDone: Promise<void>
  stop(): void
}

/**
 * Puts the page's picture into `place`, with its text above it for selecting. The page that is shown there stays until the
 * new one is drawn.
 */
export function drawPage(page: PDFPageProxy, viewport: PageViewport, place: HTMLElement): Drawing {
  const canvas = document.createElement('canvas')
  const { width, height } = viewport
  const sharpness = Math.min(
    devicePixelRatio,
    Math.sqrt(MOST_PIXELS / (width * height)),
    LONGEST_SIDE / Math.max(width, height),
  )
  canvas.width = Math.max(1, Math.floor(width * sharpness))
  canvas.height = Math.max(1, Math.floor(height * sharpness))
  const drawing = page.render({
    canvas,
    viewport,
    transform: [sharpness, 0, 0, sharpness, 0, 0],
    // Filled-in forms are shown. Typing into them would lead nowhere, since the file is not saved.
    annotationMode: AnnotationMode.ENABLE,
  })
  const layer = document.createElement('div')
  layer.className = 'pdf-text'
  const text = new TextLayer({ textContentSource: page.streamTextContent(), container: layer, viewport })

  const show = async () => {
    await drawing.promise
    place.replaceChildren(canvas, layer)
    text.render().catch((error) => {
      if (!isStopped) console.error('[Preview] The text of a page cannot be selected:', error)
    })
  }
  let isStopped = false
  return {
    isDone: show(),
    stop() {
      isStopped = true
      drawing.cancel()
      text.cancel()
    },
  }
}
