/*
 * Picks the view by the ending of the file's name: `.xls` and `.xlsx`, in capitals or not, open as
 * workbooks, anything else as text with separators.
 */
import type { ViewerProps } from '../../viewer-props.ts'
import { TextTable } from './TextTable.tsx'
import { WorkbookView } from './WorkbookView.tsx'
import './spreadsheet.css'

export function SpreadsheetViewer(props: ViewerProps) {
  return /\.xlsx?$/i.test(props.filePath) ? <WorkbookView {...props} /> : <TextTable {...props} />
}
