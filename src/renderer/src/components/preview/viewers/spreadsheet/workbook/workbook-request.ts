/** What the page asks of the worker that reads and writes workbooks. */
import type { Failed } from '#shared/answers.ts'
import { toError } from '../../../../../base/ipc/or-failed.ts'
import { createWatchedWorker } from '../../../../../base/watched-worker.ts'
import type { CellValues } from './cell-values.ts'
import type { PackedSheet } from './packed-sheet.ts'
import type { Results } from './results.ts'

/** Rows and columns are counted as in the file when it was read, since values are written before rows are deleted. */
export interface ChangedSheet {
  index: number
  values: CellValues
  deletedRows: number[]
  /** Rows behind this one are new, and get its formats. */
  patternRow?: number | undefined
}

/** What can be saved in the format of the file. */
export type Editing = 'all' | 'cells' | 'none'

export interface OpenedWorkbook {
  sheetNames: string[]
  editing: Editing
  /** The workbook has a digital signature, which ends with a change. */
  isSigned: boolean
  firstSheet: PackedSheet
}

export interface SavedWorkbook {
  /** The whole file in base64. */
  data: string
  /** New results only, without those that the file had already. */
  results: Results
}

export type WorkbookRequest =
  | { type: 'open'; file: Blob }
  | { type: 'sheet'; file: Blob; index: number }
  | { type: 'save'; file: Blob; sheets: ChangedSheet[] }

export type WorkbookAnswer =
  | Failed
  | { error?: undefined; opened: OpenedWorkbook }
  | { error?: undefined; sheet: PackedSheet }
  | { error?: undefined; saved: SavedWorkbook }

const askWorker = createWatchedWorker<WorkbookRequest, WorkbookAnswer>(
  () => new Worker(new URL('./workbook-worker.ts', import.meta.url), { type: 'module' }),
  { isRare: true },
)

/** Fails with what is wrong with the file. */
export function askWorkbook<Key extends 'opened' | 'sheet' | 'saved'>(
  key: Key,
  request: WorkbookRequest,
): Promise<Extract<WorkbookAnswer, Record<Key, unknown>>[Key]> {
  return new Promise((resolve, reject) => {
    askWorker(request, {
      onAnswer(answer) {
        if (answer.error !== undefined) reject(toError(answer))
        else if (key in answer) resolve((answer as Extract<WorkbookAnswer, Record<Key, unknown>>)[key])
      },
      onSilence: () => reject(toError({ error: 'This workbook takes too long to read.', code: 'EFBIG' })),
    })
  })
}
