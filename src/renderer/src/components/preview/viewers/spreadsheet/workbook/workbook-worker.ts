/** Reads and writes workbooks beside the page. What is in a workbook is only ever data here: nothing of it is run. */
import { asFailed, toError } from '../../../../../base/ipc/or-failed.ts'
import type { WorkerAnswer, WorkerRequest } from '../../../../../base/watched-worker.ts'
import { partsToTransfer } from './packed-sheet.ts'
import type { OnStep } from './results.ts'
import type { WorkbookAnswer, WorkbookRequest } from './workbook-request.ts'
import { readXlsx, readXlsxSheet, saveXlsx } from './xlsx.ts'

/** The first bytes of any archive. */
const ARCHIVE = 0x504b

/** In memory a workbook is several times as large. */
const LARGEST_FILE = 200 * 1024 * 1024

addEventListener('message', async ({ data }: MessageEvent<WorkerRequest<WorkbookRequest>>) => {
  if ('isOver' in data) return
  let answer: WorkbookAnswer
  try {
    answer = await answerRequest(data.request, () => postMessage({ id: data.id, isLast: false }))
  } catch (error) {
    answer = asFailed(error)
  }
  const message: WorkerAnswer<WorkbookAnswer> = { id: data.id, answer, isLast: true }
  const sheet = 'opened' in answer ? answer.opened.firstSheet : 'sheet' in answer ? answer.sheet : undefined
  postMessage(message, { transfer: sheet ? partsToTransfer(sheet) : [] })
})

/** `onStep` has to be called during long work, since a worker that is silent for too long is ended. */
async function answerRequest(request: WorkbookRequest, onStep: OnStep): Promise<WorkbookAnswer> {
  if (request.file.size > LARGEST_FILE)
    throw toError({ error: 'This workbook is larger than 200 MB.', code: 'EFBIG' })
  const bytes = await request.file.arrayBuffer()
  const isArchive = bytes.byteLength > 2 && new DataView(bytes).getUint16(0) === ARCHIVE
  // The package behind the older formats is large.
  const xls = isArchive ? undefined : await import('./xls.ts')
  switch (request.type) {
    case 'open':
      return { opened: xls ? xls.readXls(bytes) : await readXlsx(bytes, onStep) }
    case 'sheet':
      return {
        sheet: xls
          ? xls.readXlsSheet(bytes, request.index)
          : await readXlsxSheet(bytes, request.index, onStep),
      }
    case 'save':
      return {
        saved: xls
          ? xls.saveXls(bytes, request.sheets, onStep)
          : await saveXlsx(bytes, request.sheets, onStep),
      }
  }
}
