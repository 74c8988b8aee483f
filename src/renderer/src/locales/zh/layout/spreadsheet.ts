/*
 * Chinese texts for the spreadsheet view: its tools, its search and the notes on limits, such as a
 * signature that saving makes invalid.
 */
import type * as en from '../../en/layout/spreadsheet.ts'

export const spreadsheet: typeof en.spreadsheet = {
  tools: '表格',
  undo: '撤销',
  redo: '重做',
  row: '行',
  addRow: '添加行',
  deleteRow: '删除行',
  rowGone: '输入的内容未写入：该行已不在文件中。',
  full: '此工作表已满，文件无法容纳更多行。',
  search: '搜索',
  searchPlaceholder: '搜索…',
  saving: '保存中…',
  loading: '正在加载表格…',
  sheets: '工作表',
  readFailed: '无法显示此工作簿',
  hasMore: '此工作表还有图表、图片或批注。它们保留在文件中，但不在此显示。',
  readOnly: '这种工作簿在这里只能查看，不能编辑。',
  signed: '此工作簿带有数字签名。保存更改后，签名将失效。',
}
