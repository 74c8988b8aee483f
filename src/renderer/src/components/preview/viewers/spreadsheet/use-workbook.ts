import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import { asFailed, orThrow } from '../../../../base/ipc/or-failed.ts'
import { unreadableFile } from '../../../../locales/file-failure.ts'
import { texts } from '../../../../locales/texts.ts'
import { openFileAddress } from '../../file-address.ts'
import type { ViewerProps } from '../../viewer-props.ts'
import {
  addRow,
  changesOf,
  deleteRow,
  type EditedSheet,
  isFull,
  openSheet,
  redo,
  setCell,
  showResults,
  undo,
} from './edited-sheet.ts'
import { findRowAgain } from './grid.ts'
import { refuseCell } from './refuse-cell.ts'
import type { Results } from './workbook/results.ts'
import { askWorkbook, type OpenedWorkbook, type SavedWorkbook } from './workbook/workbook-request.ts'

/** The file as it was read, and its sheets as far as somebody has looked at them. */
interface Workbook extends Omit<OpenedWorkbook, 'firstSheet'> {
  file: Blob
  sheets: Record<number, EditedSheet>
  active: number
  /** What the formulas of all sheets have come to since the user saved their changes. */
  results?: Results
}

export function useWorkbook({
  filePath,
  sshConnectionId,
  version,
  changedBytes,
  onBytesChange,
}: ViewerProps) {
  const [book, setBook] = useState(changedBytes?.state as Workbook | undefined)
  const [error, setError] = useState<string>()
  const latest = useRef(book)
  const shownVersion = useRef(book && version)
  /**
   * What the user does while the file is read again, because somebody else has changed it. It is done once the file is
   * there.
   */
  const waiting = useRef<(() => void)[]>(undefined)
  const report = useRef(onBytesChange)
  report.current = onBytesChange

  const show = useCallback((next: Workbook) => {
    latest.current = next
    setBook(next)
  }, [])

  useEffect(() => {
    // The workbook came from `changedBytes`, with changes that the file does not have yet.
    if (shownVersion.current === version) return
    let isOver = false
    waiting.current ??= []
    const load = async () => {
      const file = await readFile({ filePath, sshConnectionId })
      const { firstSheet, ...opened } = await askWorkbook('opened', { type: 'open', file })
      const sheets: Workbook['sheets'] = { 0: openSheet(firstSheet) }
      // The user goes on looking at the same sheet.
      const active = Math.max(0, Math.min(latest.current?.active ?? 0, opened.sheetNames.length - 1))
      sheets[active] ??= await readSheet(file, active)
      if (isOver) return
      shownVersion.current = version
      setError(undefined)
      show({ ...opened, file, sheets, active })
      const changes = waiting.current
      waiting.current = undefined
      for (const change of changes ?? []) change()
    }
    load().catch((failure: Error) => {
      if (!isOver) setError(explain(failure))
    })
    return () => {
      isOver = true
    }
  }, [filePath, sshConnectionId, version, show])

  const choose = async (active: number) => {
    const chosen = latest.current
    if (!chosen) return
    show({ ...chosen, active })
    if (chosen.sheets[active]) return
    try {
      const sheet = await readSheet(chosen.file, active)
      const now = latest.current
      if (now?.file !== chosen.file) return
      const results = now.results?.get(active)
      const shown = results ? showResults(sheet, results) : sheet
      show({ ...now, sheets: { [active]: shown, ...now.sheets } })
    } catch (error) {
      setError(explain(error))
    }
  }

  const active = book?.active ?? 0
  const edit = useMemo(() => {
    const save = async (saved: Workbook) => {
      const { data, results } = await buildFile(saved)
      const now = latest.current
      if (now?.file === saved.file) show(withResults(now, saved, results))
      return data
    }
    /** Changes the sheet that was shown when the change began, whichever is shown when it ends. */
    const change = (step: (sheet: EditedSheet) => EditedSheet) => {
      if (waiting.current) {
        waiting.current.push(() => change(step))
        return
      }
      const now = latest.current
      const sheet = now?.sheets[active]
      const next = sheet && step(sheet)
      if (!now || !next || next === sheet) return
      const changed = { ...now, sheets: { ...now.sheets, [active]: next } }
      show(changed)
      // `active` is the changed sheet. Another one that the user has chosen may still be loading, and nobody would load it
      // when the viewer comes back.
      report.current({ state: { ...changed, active }, build: () => save(changed) })
    }
    /**
     * Changes the row that the user has seen, wherever it stands by then. `step` gets undefined for a row that may be gone.
     */
    const changeRow = (row: number, step: (sheet: EditedSheet, row: number | undefined) => EditedSheet) => {
      const shown = latest.current?.sheets[active]?.grid
      change((sheet) =>
        step(sheet, shown && shown !== sheet.grid ? findRowAgain(shown, row, sheet.grid) : row),
      )
    }
    return {
      setCell: (row: number, column: number, text: string) =>
        changeRow(row, (sheet, place) => {
          if (place !== undefined) return setCell(sheet, place, column, text)
          refuseCell(row, column, text)
          return sheet
        }),
      deleteRow: (row: number) =>
        changeRow(row, (sheet, place) => (place === undefined ? sheet : deleteRow(sheet, place))),
      addRow: () =>
        change((sheet) => {
          if (!isFull(sheet, latest.current?.editing ?? 'all')) return addRow(sheet)
          toast.error(texts.t('spreadsheet.full', { ns: 'layout' }))
          return sheet
        }),
      undo: () => change(undo),
      redo: () => change(redo),
    }
  }, [active, show])
  return { book, error, choose, edit }
}

const explain = (error: unknown) => unreadableFile(asFailed(error))

async function readFile(name: { filePath: string; sshConnectionId?: string | undefined }): Promise<Blob> {
  const opened = orThrow(await openFileAddress(name))
  try {
    const answer = await fetch(opened.address)
    if (!answer.ok) throw new Error('Failed to read file')
    return await answer.blob()
  } finally {
    opened.close()
  }
}

const readSheet = async (file: Blob, index: number) =>
  openSheet(await askWorkbook('sheet', { type: 'sheet', file, index }))

/** Puts the results of all formulas into the sheets. What depends on the changes is calculated only when they are saved. */
function withResults(book: Workbook, saved: Workbook, results: Results): Workbook {
  const sheets = Object.entries(book.sheets).map(([index, sheet]) => {
    const rows = saved.sheets[Number(index)]?.rows
    return [index, showResults(sheet, results.get(Number(index)) ?? new Map(), rows)]
  })
  // A signature is gone with the first change.
  return { ...book, results, isSigned: false, sheets: Object.fromEntries(sheets) }
}

/** Builds from the file as it was read, with all changes since, so that it need not be read again after it was saved. */
function buildFile({ file, sheets }: Workbook): Promise<SavedWorkbook> {
  const changed = Object.entries(sheets).flatMap(([index, sheet]) => changesOf(Number(index), sheet) ?? [])
  return askWorkbook('saved', { type: 'save', file, sheets: changed })
}
