/*
 * Chinese headings for the tools panel, with notes on approval and the limit of iterations.
 */
import type * as en from '../../en/tavrin/tools.ts'

export const tools: typeof en.tools = {
  noTools: '未加载工具',
  builtInTools: '内置工具',
  fileSystem: '文件系统',
  search: '搜索',
  shell: 'Shell',
  taskManagement: '任务管理',
  other: '其他',
  approval: '需审批',
  agent: '助手',
  teamLabel: '团队',
  taskSubAgents: 'Task（子代理）',
  teamTools: '团队工具',
  maxIter: '最多 {{count}} 次迭代',
}
