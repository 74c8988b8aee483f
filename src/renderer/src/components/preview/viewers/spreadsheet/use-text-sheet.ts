import { useMemo, useReducer, useRef, useState } from 'react'
import { type FileText, isSameText } from '../../file-text.ts'
import { addRow, deleteRow, openTextSheet, redo, setCell, type TextSheet, undo } from './text-sheet.ts'

/** The panel gives each edited text back as `content`. Any other text is from the disk, and begins a history of its own. */
export function useTextSheet(
  content: FileText,
  isTabbed: boolean,
  onContentChange: ((text: FileText) => void) | undefined,
) {
  const [held] = useState(() => ({ sheet: openTextSheet(String(content), isTabbed) }))
  if (!isSameText(held.sheet.text, content)) held.sheet = openTextSheet(String(content), isTabbed)
  // The table is drawn again after each change, since the history can grow while the text stays the same.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const report = useRef(onContentChange)
  report.current = onContentChange
  const isPossible = onContentChange !== undefined

  const edit = useMemo(() => {
    const change = (step: (sheet: TextSheet) => TextSheet) => {
      const next = step(held.sheet)
      if (next === held.sheet) return
      held.sheet = next
      report.current?.(next.text)
      redraw()
    }
    return {
      isPossible,
      setCell: (row: number, column: number, text: string) =>
        change((sheet) => setCell(sheet, row, column, text)),
      deleteRow: (row: number) => change((sheet) => deleteRow(sheet, row)),
      addRow: () => change(addRow),
      undo: () => change(undo),
      redo: () => change(redo),
    }
  }, [held, isPossible])
  return { sheet: held.sheet, edit }
}
