/** Tables of text files and workbooks. */
export const spreadsheet = {
  tools: 'Table',
  undo: 'Undo',
  redo: 'Redo',
  row: 'Row',
  addRow: 'Add row',
  deleteRow: 'Delete row',
  rowGone: 'What you typed was not put in: its row is no longer in the file.',
  search: 'Search',
  searchPlaceholder: 'Search...',
  saving: 'Saving...',
  loading: 'Loading spreadsheet...',
  sheets: 'Sheets',
  readFailed: 'This workbook cannot be shown',
  hasMore: 'This sheet also has charts, pictures or comments. They stay in the file, but are not shown here.',
  readOnly: 'A workbook of this kind can only be read here.',
}
