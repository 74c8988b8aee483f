import type { PDFDocumentProxy } from 'pdfjs-dist'
import { getDocument, PDFWorker } from 'pdfjs-dist'
import { PdfParts } from './pdf-parts.ts'

/** Pixels of one picture. Larger ones are left out: unpacked, they would take hundreds of megabytes. */
const LARGEST_PICTURE = 100_000_000
/** Only those parts of a file are read that are looked at, in pieces of this size. */
const PIECE_BYTES = 512 * 1024

/** Each document has a worker of its own, which ends with it, whatever the document keeps it busy with. */
export function openPdf(address: string): { document: Promise<PDFDocumentProxy>; close(): void } {
  const port = new Worker(new URL('./pdf-worker.ts', import.meta.url), { type: 'module' })
  const worker = PDFWorker.create({ port })
  const loading = getDocument({
    url: address,
    worker,
    rangeChunkSize: PIECE_BYTES,
    disableAutoFetch: true,
    disableStream: true,
    maxImageSize: LARGEST_PICTURE,
    BinaryDataFactory: PdfParts,
  })
  return {
    document: loading.promise,
    close() {
      loading.destroy().catch((error) => console.error('[Preview] A PDF file was not closed:', error))
      worker.destroy()
      port.terminate()
    },
  }
}
