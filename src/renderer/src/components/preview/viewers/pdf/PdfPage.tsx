import type { PageViewport, PDFDocumentProxy } from 'pdfjs-dist'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { errorMessage } from '#shared/error-message.ts'
import { ErrorState } from '../../../ui/EmptyState.tsx'
import { ExternalLink } from '../../../ui/ExternalLink.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { type Drawing, drawPage } from './draw-page.ts'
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

/** A page that is drawn sooner needs no spinner. */
const PATIENCE_MS = 500

export function PdfPage({ document, number, room, onOpenPage }: PdfPageProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.pdf' })
  const picture = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState<{ viewport: PageViewport; links: PageLink[] }>()
  const drawn = useRef<number>(undefined)
  /** Shown in place of a page that is not drawn, so that nobody takes the previous page for it. */
  const [instead, setInstead] = useState<'spinner' | { error: string }>()

  useEffect(() => {
    let drawing: Drawing | undefined
    let isOver = false
    // While the same page is drawn in a new size, the old drawing stays readable and needs no spinner.
    const timer = setTimeout(() => drawn.current !== number && setInstead('spinner'), PATIENCE_MS)
    const show = async () => {
      const page = await document.getPage(number)
      const width = page.getViewport({ scale: 1 }).width
      const viewport = page.getViewport({ scale: Math.min(NATURAL_SCALE, room / width) })
      if (isOver || !picture.current) return
      drawing = drawPage(page, viewport, picture.current)
      setShown({ viewport, links: [] })
      await drawing.isDone
      if (isOver) return
      clearTimeout(timer)
      drawn.current = number
      setInstead(undefined)
      const links = await readLinks(page, viewport)
      if (!isOver) setShown({ viewport, links })
    }
    show().catch((error) => {
      if (isOver) return
      clearTimeout(timer)
      console.error('[Preview] A page cannot be shown:', error)
      drawn.current = undefined
      setInstead({ error: errorMessage(error) })
    })
    return () => {
      isOver = true
      clearTimeout(timer)
      drawing?.stop()
    }
  }, [document, number, room])

  const openTarget = async (target: unknown) => {
    const page = await findTarget(document, target)
    if (page) onOpenPage(page)
  }
  const { viewport, links = [] } = shown ?? {}
  const page = (
    <div
      className="pdf-page"
      hidden={instead !== undefined}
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
  return (
    <>
      {page}
      {instead === 'spinner' && (
        <div className="preview-loading">
          <Spinner />
        </div>
      )}
      {typeof instead === 'object' && <ErrorState title={t('pageFailed')} description={instead.error} />}
    </>
  )
}
