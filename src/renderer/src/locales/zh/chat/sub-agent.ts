/*
 * Chinese texts for a sub-agent in the chat.
 */
import type * as en from '../../en/chat/sub-agent.ts'

/**
 * kChars prints a k after {{count}}, so it takes thousands: 12 gives 12k 个字符. nChars takes the
 * plain number.
 */
export const subAgent: typeof en.subAgent = {
  working: '工作中',
  failed: '失败',
  done: '完成',
  waiting: '等待中',
  stopped: '已停止',
  thinking: '思考中…',
  exploring: '{{name}} 正在探索…',
  iter: '迭代 {{count}}',
  calls: '{{count}} 次调用',
  result: '结果',
  kChars: '{{count}}k 个字符',
  nChars: '{{count}} 个字符',
  copyOutput: '复制输出',
  viewDetails: '查看详情',
  tok: 'tok',
  toolCalls: '工具调用',
}
