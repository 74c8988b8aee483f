/*
 * Chinese names for the sections of the right panel; skills reads 工具.
 */
import type * as en from '../../en/layout/right-panel.ts'

export const rightPanel: typeof en.rightPanel = {
  label: '助手的工作',
  steps: '任务',
  plan: '计划',
  team: '团队',
  files: '文件',
  artifacts: '产物',
  context: '上下文',
  skills: '工具',
  cron: '定时',
}
