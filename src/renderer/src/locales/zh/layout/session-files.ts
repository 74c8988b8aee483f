/*
 * Chinese refusals to export or delete a conversation that cannot be read completely.
 */
import type * as en from '../../en/layout/session-files.ts'

export const sessionFiles: typeof en.sessionFiles = {
  notWritten: '无法完整读取「{{title}}」，因此未导出任何内容',
  notDeleted: '无法完整读取「{{title}}」，删除后将无法恢复，因此未删除',
}
