/*
 * Chinese texts for the server list: its headings, the server states and the buttons.
 */
import type * as en from '../../en/ssh/list.ts'

export const list: typeof en.list = {
  host: '主机',
  status: '状态',
  actions: '操作',
  online: '在线',
  reachable: '可达',
  unreachable: '不可达',
  offline: '离线',
  refresh: '刷新',
  addGroup: '添加分组',
  addServer: '添加服务器',
  allConnections: '全部服务器',
  backToList: '返回',
}
