/*
 * Chinese texts for the plan panel, from drafting to approval or rejection and implementation.
 */
import type * as en from '../../en/tavrin/plan.ts'

/**
 * drafting exists twice: the outer one is a sentence, the one in status a short label beside the
 * other states.
 */
export const plan: typeof en.plan = {
  steps: '实现步骤',
  document: '计划文档',
  summary: '计划摘要',
  noSummary: '尚未保存摘要。',
  noContent: '尚未保存计划内容。',
  implement: '开始实现',
  approve: '批准',
  reject: '驳回',
  rejectTitle: '驳回计划',
  rejectDesc: '请说明为何需要修改该计划。',
  rejectPlaceholder: '请输入修改建议...',
  rejectConfirm: '驳回计划',
  rejectedHint: '计划已被驳回，请提供反馈以便修订。',
  edit: '编辑计划',
  drafting: '计划正在生成中...',
  noPlan: '该会话暂无计划',
  noPlanDesc: '进入计划模式，在编写代码前创建详细的实现计划。',
  enterPlanMode: '进入计划模式',
  status: {
    drafting: '起草中',
    approved: '已批准',
    implementing: '实现中',
    completed: '已完成',
    rejected: '已驳回',
  },
}
