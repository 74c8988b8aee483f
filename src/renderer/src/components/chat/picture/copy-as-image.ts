/** The conversation on screen as a picture on the clipboard, as far as it is drawn. */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { texts } from '../../../locales/texts.ts'
import { embedLoadedFonts } from './embed-fonts.ts'
import { usedProperties } from './used-properties.ts'

const PIXEL_RATIO = 2
/** In pixels: the browser draws no higher picture. */
const HIGHEST_PICTURE = 65_535
/** Space above the first message. Below the last one, the space of the footer remains. */
const MARGIN = 24

/** In a picture nothing scrolls: what is too wide must wrap, and what was out of sight is drawn too. */
const CAPTURE_STYLE = `
  [data-transcript] * {
    max-width: 100% !important;
    overflow-wrap: break-word !important;
    word-break: break-word !important;
    content-visibility: visible !important;
  }
  [data-transcript] :is(pre, code, pre *, code *) {
    white-space: pre-wrap !important;
    word-break: break-all !important;
  }
  [data-transcript] table { table-layout: fixed !important; width: 100% !important; }
  [data-transcript] :is(img, svg) { max-width: 100% !important; height: auto !important; }
  [data-transcript] .diagram > svg { min-width: 0 !important; max-width: var(--drawn-width) !important; }
`

export async function copyAsImage(): Promise<void> {
  const column = document.querySelector<HTMLElement>('[data-transcript]')
  if (!column) return
  const style = new CSSStyleSheet()
  style.replaceSync(CAPTURE_STYLE)
  document.adoptedStyleSheets.push(style)
  try {
    await loadPictures(column)
    await new Promise(requestAnimationFrame)
    const picture = await draw(column)
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
    toast.success(texts.t('layout.imageCopied', { ns: 'layout' }))
  } catch (error) {
    console.error('Export image failed:', error)
    toast.error(texts.t('layout.exportImageFailed', { ns: 'layout' }), {
      description: errorMessage(error),
    })
  } finally {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== style)
  }
}

/**
 * Loads the pictures that nobody has scrolled to yet, which the browser puts off. Otherwise, every copy but the first would
 * wait half a minute for them.
 */
async function loadPictures(column: HTMLElement): Promise<void> {
  const load = (picture: HTMLImageElement) => {
    picture.loading = 'eager'
    return picture.decode()
  }
  await Promise.allSettled(Array.from(column.querySelectorAll('img'), load))
}

async function draw(column: HTMLElement): Promise<Blob> {
  const { domToBlob } = await import('modern-screenshot')
  const width = column.clientWidth
  const height = column.clientHeight + MARGIN
  // With fewer pixels than on the screen, nobody could read the text.
  if (height > HIGHEST_PICTURE) throw new Error(texts.t('layout.tooLongForImage', { ns: 'layout' }))
  const ground = column.closest('.window-page') ?? document.body
  return await domToBlob(column, {
    scale: Math.min(PIXEL_RATIO, HIGHEST_PICTURE / height),
    backgroundColor: getComputedStyle(ground).backgroundColor,
    width,
    height,
    style: {
      overflow: 'hidden',
      width: `${width}px`,
      maxWidth: `${width}px`,
      height: `${height}px`,
      margin: '0',
      paddingTop: `${MARGIN}px`,
    },
    filter: (node) => !(node instanceof HTMLElement && node.matches('[data-transcript] > footer')),
    font: { cssText: await embedLoadedFonts() },
    features: { copyScrollbar: false },
    includeStyleProperties: usedProperties(column),
    onCreateForeignObjectSvg: dropSpokenTexts,
  })
}

/**
 * Signs such as the "$" before a command have another text for screen readers, `"$ " / ""` in CSS. The library would draw
 * both with the stroke between them, and the longer line would be cut.
 */
function dropSpokenTexts(picture: SVGElement): void {
  const style = picture.querySelector('style')
  if (style) style.textContent = style.textContent.replace(/(content: '.*) \/ ';/g, "$1';")
}
