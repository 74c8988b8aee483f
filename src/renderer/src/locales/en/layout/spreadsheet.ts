/** Tables of text files and workbooks. */
export const spreadsheet = {
  tools: 'Table',
  undo: 'Undo',
  redo: 'Redo',
  row: 'Row',
  deleteRow: 'Delete row',
  search: 'Search',
  searchPlaceholder: 'Search...',
  saving: 'Saving...',
  loading: 'Loading spreadsheet...',
  sheets: 'Sheets',
  readFailed: 'This workbook cannot be shown',
  readOnly: 'A workbook of this kind can only be read here.',
}
