/*
 * Chinese summaries of grouped tool calls; a count of 3 makes readFiles 读取了 3 个文件.
 */
import type * as en from '../../en/chat/tool-group.ts'

export const toolGroup: typeof en.toolGroup = {
  readFiles: '读取了 {{count}} 个文件',
  searchedPatterns: '搜索了 {{count}} 个模式',
  globbedPatterns: '匹配了 {{count}} 个模式',
  listedDirs: '列出了 {{count}} 个目录',
  ranCommands: '执行了 {{count}} 个命令',
  showEarlier: '显示更早的调用（{{count}}）',
}
