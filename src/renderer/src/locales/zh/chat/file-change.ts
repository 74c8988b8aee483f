import type * as en from '../../en/chat/file-change.ts'

export const fileChange: typeof en.fileChange = {
  new: '新建',
  deleted: '已删除',
  fileWillBeDeleted: '文件将被删除',
  moreLines: '+{{count}} 行更多',
  unchangedLines: '··· {{count}} 行未变更 ···',
}
