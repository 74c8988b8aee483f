/*
 * Shows a PDF one page at a time, below a toolbar that turns the pages. The file's address becomes
 * an open document in `usePdf`, while `useRoom` measures how wide a page may be; a page is drawn
 * only once both are there, and a spinner stands in until then. The toolbar and the links within a
 * page change the page number through the same function.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { unreadableFile } from '../../../../locales/file-failure.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { ErrorState } from '../../../ui/EmptyState.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { Toolbar } from '../../../ui/Toolbar.tsx'
import { useFileAddress } from '../../use-file-address.ts'
import type { ViewerProps } from '../../viewer-props.ts'
import { openPdf } from './open-pdf.ts'
import { PdfPage } from './PdfPage.tsx'
import './pdf.css'

export function PdfViewer({ filePath, sshConnectionId, version }: ViewerProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview' })
  const file = useFileAddress({ filePath, sshConnectionId }, version)
  // A failure to open the document goes first; the default lets a failure to get the address show
  // otherwise.
  const { document, error = file.error } = usePdf(file.address)
  const [chosen, setNumber] = useState(1)
  const { view, setView, room } = useRoom()
  // Zero until the document is open, which leaves `number` at 1 and both buttons disabled. With 9
  // chosen and 5 pages left, page 5 is shown.
  const count = document?.numPages ?? 0
  // After a change on disk, the file may have fewer pages than the chosen number.
  const number = Math.min(chosen, Math.max(count, 1))
  const openPage = (next: number) => {
    setNumber(next)
    view?.scrollTo(0, 0)
  }

  if (error) return <ErrorState className="h-full" title={t('readFailed')} description={error} />
  return (
    <div className="flex h-full flex-col">
      <Toolbar label={t('pdf.pages')} className="viewer-toolbar justify-center">
        <IconButton
          label={t('pdf.previous')}
          icon={<ChevronLeft />}
          disabled={number <= 1}
          onClick={() => openPage(number - 1)}
        />
        <span className="viewer-facts">
          {number} / {count}
        </span>
        <IconButton
          label={t('pdf.next')}
          icon={<ChevronRight />}
          disabled={number >= count}
          onClick={() => openPage(number + 1)}
        />
      </Toolbar>
      <div ref={setView} className="pdf-view">
        {document && room ? (
          <PdfPage document={document} number={number} room={room} onOpenPage={openPage} />
        ) : (
          <div className="preview-loading">
            <Spinner />
          </div>
        )}
      </div>
    </div>
  )
}

function usePdf(address: string | undefined): { document?: PDFDocumentProxy; error?: string } {
  const [opened, setOpened] = useState<{ document?: PDFDocumentProxy; error?: string }>({})
  useEffect(() => {
    if (!address) return
    const pdf = openPdf(address)
    let isOver = false
    pdf.document.then(
      (document) => isOver || setOpened({ document }),
      (error: Error) => isOver || setOpened({ error: unreadableFile({ error: error.message }) }),
    )
    // `isOver` is set before closing, so that a promise settling afterwards cannot bring back the
    // old document or its error. Clearing the state keeps the closed document from being drawn
    // while the next one opens.
    return () => {
      isOver = true
      pdf.close()
      setOpened({})
    }
  }, [address])
  return opened
}

/** How wide a page can be; it follows the panel once its edge has come to rest. */
function useRoom() {
  // State in place of a ref, since the view comes later where a file fails at first.
  const [view, setView] = useState<HTMLDivElement | null>(null)
  // Zero means not measured yet, and the viewer shows its spinner.
  const [room, setRoom] = useState(0)
  useEffect(() => {
    if (!view) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const observer = new ResizeObserver(([entry]) => {
      const width = Math.floor(entry?.contentRect.width ?? 0)
      clearTimeout(timer)
      // Each change of size starts the wait anew, so a page is not redrawn at every step of a
      // drag. At least 1 is passed on, since 0 would count as not measured.
      timer = setTimeout(setRoom, 150, Math.max(width, 1))
    })
    observer.observe(view)
    return () => {
      clearTimeout(timer)
      observer.disconnect()
    }
  }, [view])
  return { view, setView, room }
}
