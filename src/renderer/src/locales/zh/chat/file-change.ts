/*
 * Chinese texts for file changes in the chat; {{count}} takes a number of lines.
 */
import type * as en from '../../en/chat/file-change.ts'

export const fileChange: typeof en.fileChange = {
  new: '新建',
  deleted: '已删除',
  fileWillBeDeleted: '文件将被删除',
  moreLines: '还有 {{count}} 行',
  oldTextMissing: '它替换了原有文件；原内容过长或并非文本，未在此保留。',
  oldLinesMissing: '另有 {{count}} 行旧内容被替换，未在此保留',
  unchangedLines: '··· {{count}} 行未变更 ···',
}
