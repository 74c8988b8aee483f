/*
 * Chinese texts for the SSH terminal: tabs, search and the key combination that leaves it.
 */
import type * as en from '../../en/ssh/terminal.ts'

export const terminal: typeof en.terminal = {
  reconnect: '重新连接',
  newTab: '新终端',
  closeTab: '关闭',
  search: '搜索',
  findPrevious: '上一个',
  findNext: '下一个',
  clear: '清屏',
  leave: '按 Shift+Escape 可离开终端。',
  disconnectedMessage: 'SSH 会话已断开',
  errorMessage: '连接错误',
}
