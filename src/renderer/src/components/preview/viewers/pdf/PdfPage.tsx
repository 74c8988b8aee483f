import type { PageViewport, PDFDocumentProxy } from 'pdfjs-dist'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ExternalLink } from '../../../ui/ExternalLink.tsx'
import { drawPage } from './draw-page.ts'
import { findTarget, type PageLink, readLinks } from './page-links.ts'

interface PdfPageProps {
  document: PDFDocumentProxy
  number: number
  /** The page is shown in its own size, or narrower where there is less room. */
  room: number
  onOpenPage(number: number): void
}

/** A PDF file measures in points, of which an inch has 72; the screen gives it 96 pixels. */
const NATURAL_SCALE = 96 / 72

export function PdfPage({ document, number, room, onOpenPage }: PdfPageProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.pdf' })
  const picture = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState<{ viewport: PageViewport; links: PageLink[] }>()

  useEffect(() => {
    let stop: (() => void) | undefined
    let isOver = false
    const show = async () => {
      const page = await document.getPage(number)
      const width = page.getViewport({ scale: 1 }).width
      const viewport = page.getViewport({ scale: Math.min(NATURAL_SCALE, room / width) })
      if (isOver || !picture.current) return
      stop = drawPage(page, viewport, picture.current)
      setShown({ viewport, links: [] })
      const links = await readLinks(page, viewport)
      if (!isOver) setShown({ viewport, links })
    }
    show().catch((error) => isOver || console.error('[Preview] A page cannot be shown:', error))
    return () => {
      isOver = true
      stop?.()
    }
  }, [document, number, room])

  const openTarget = async (target: unknown) => {
    const page = await findTarget(document, target)
    if (page) onOpenPage(page)
  }
  const { viewport, links = [] } = shown ?? {}
  return (
    <div
      className="pdf-page"
      style={
        {
          width: viewport?.width,
          height: viewport?.height,
          '--total-scale-factor': viewport?.scale,
        } as CSSProperties
      }
    >
      <div ref={picture} />
      {links.map(({ place, address, target }) => (
        <span key={`${place.left} ${place.top} ${address}`} className="pdf-link" style={place}>
          {address ? (
            <ExternalLink href={address} />
          ) : (
            <button type="button" aria-label={t('openPlace')} onClick={() => void openTarget(target)} />
          )}
        </span>
      ))}
    </div>
  )
}
