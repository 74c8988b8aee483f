/*
 * Chinese texts for a teammate's card.
 */
import type * as en from '../../en/tavrin/teammate-card.ts'

/**
 * status.working is the plain state; the outer working adds an ellipsis.
 */
export const teammateCard: typeof en.teammateCard = {
  status: {
    working: '工作中',
    idle: '空闲',
    waiting: '等待中',
    stopped: '已停止',
  },
  iter: '迭代 {{count}}',
  calls: '{{count}} 次调用',
  tools: '工具',
  working: '工作中…',
  message: '消息',
  stop: '停止',
}
