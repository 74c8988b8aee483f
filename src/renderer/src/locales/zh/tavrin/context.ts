/*
 * Chinese texts for the context panel: working folder, session counts, running commands and
 * compression.
 */
import type * as en from '../../en/tavrin/context.ts'

/**
 * compressFocus is an optional direction for the summary, so its text includes an example.
 */
export const context: typeof en.context = {
  workingFolder: '工作目录',
  clickToCopy: '点击复制路径',
  changeFolder: '更改目录',
  openFailed: '无法打开该文件夹',
  open: '打开',
  selectFolder: '选择工作目录',
  sessionInfo: '会话信息',
  created: '创建于 {{time}}',
  toolCalls: '{{count}} 次工具调用',
  subAgentRuns: '{{count}} 次子代理运行',
  runningCommands: '{{count}} 个运行中命令',
  openSession: '打开终端',
  stopCommand: '停止命令',
  autoApproved: '自动批准：{{count}}',
  compress: '压缩上下文',
  compressFocus: '聚焦方向（可选），如：保留 API 相关变更',
  compressing: '压缩中…',
  confirmCompress: '确认压缩',
  noContext: '未加载上下文',
  noContextDesc: '选择工作目录以允许助手访问你的项目',
}
