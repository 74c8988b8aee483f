/*
 * Chinese texts for the dialog that names a server group.
 */
import type * as en from '../../en/ssh/group-dialog.ts'

export const groupDialog: typeof en.groupDialog = {
  title: '分组名称',
  placeholder: '输入分组名称',
  create: '创建',
  rename: '重命名',
}
