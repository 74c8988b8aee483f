import type { PageViewport, PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'

export interface PageLink {
  /** In pixels of the page as it is shown. */
  place: { left: number; top: number; width: number; height: number }
  address?: string
  /** Where else in the document it leads. */
  target?: unknown
}

/**
 * Each link is drawn as an element of its own. Only damaged files have more than this on a page, and would hold up the
 * window for minutes.
 */
const MOST_LINKS = 4000

export async function readLinks(page: PDFPageProxy, viewport: PageViewport): Promise<PageLink[]> {
  const annotations = await page.getAnnotations()
  return annotations
    .filter(({ subtype, url, dest }) => subtype === 'Link' && (url || dest))
    .slice(0, MOST_LINKS)
    .map(({ rect, url, dest }) => {
      const [x1 = 0, y1 = 0] = viewport.convertToViewportPoint(rect[0], rect[1])
      const [x2 = 0, y2 = 0] = viewport.convertToViewportPoint(rect[2], rect[3])
      const place = {
        left: Math.min(x1, x2),
        top: Math.min(y1, y2),
        width: Math.abs(x2 - x1),
        height: Math.abs(y2 - y1),
      }
      return { place, address: url, target: dest }
    })
}

/** The number of the page that a link within the document leads to, if there is one. */
export async function findTarget(document: PDFDocumentProxy, target: unknown): Promise<number | undefined> {
  const place = typeof target === 'string' ? await document.getDestination(target) : target
  const page = Array.isArray(place) ? place[0] : undefined
  if (typeof page === 'number') return page + 1
  return page ? (await document.getPageIndex(page)) + 1 : undefined
}
