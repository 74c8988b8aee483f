/*
 * Chinese texts for the task progress of assistant and team.
 */
import type * as en from '../../en/tavrin/steps.ts'

export const steps: typeof en.steps = {
  noTasks: '暂无任务',
  noTasksDesc: '当助手创建计划时，任务将显示在这里',
  progress: '进度',
  teamProgress: '团队进度',
  agentWorking: '助手工作中…',
  teamWorking: '团队工作中…',
}
