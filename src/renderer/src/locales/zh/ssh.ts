/*
 * Chinese texts for managing SSH servers, put together from general entries written here and the
 * parts under ./ssh.
 */
import type { enSsh } from '../en/ssh.ts'
import { fileExplorer } from './ssh/file-explorer.ts'
import { folders } from './ssh/folders.ts'
import { form } from './ssh/form.ts'
import { groupDialog } from './ssh/group-dialog.ts'
import { hostKey } from './ssh/host-key.ts'
import { list } from './ssh/list.ts'
import { explained, reason } from './ssh/reason.ts'
import { terminal } from './ssh/terminal.ts'
import { uploads } from './ssh/uploads.ts'

/**
 * The imported parts are added in shorthand, so an import's name is also the key of its texts, and
 * renaming one breaks the match with the English type. terminal is therefore a whole group, while
 * the single word 终端 is terminalLabel. reason and explained share a module but remain two keys.
 */
export const zhSsh: typeof enSsh = {
  title: 'SSH 管理',
  connections: '服务器',
  groups: '分组',
  newConnection: '添加服务器',
  newGroup: '新建分组',
  editConnection: '编辑服务器',
  deleteConnection: '删除服务器',
  testConnection: '测试连接',
  connect: '连接',
  openTerminal: '打开终端',
  disconnect: '断开',
  connected: '已连接',
  disconnected: '已断开',
  connecting: '连接中…',
  connectionFailed: '连接失败',
  connectionSuccess: '连接成功',
  terminalLabel: '终端',
  noConnections: '暂无服务器',
  noConnectionsDesc: '添加第一台服务器即可开始使用',
  ungrouped: '未分组',
  selectConnection: '选择服务器',
  selectConnectionDesc: '从左侧列表选择一台服务器以查看详情或连接',
  deleteGroup: '删除分组',
  confirmDelete: '确定要删除此服务器吗？',
  confirmDeleteGroup: '确定要删除此分组吗？其中的服务器将移至未分组。',
  testing: '测试中…',
  saved: '服务器已保存',
  deleted: '服务器已删除',
  groupCreated: '分组已创建',
  groupDeleted: '分组已删除',
  groupRenamed: '分组已重命名',
  form,
  groupDialog,
  terminal,
  fileExplorer,
  folders,
  list,
  hostKey,
  reason,
  explained,
  uploads,
}
