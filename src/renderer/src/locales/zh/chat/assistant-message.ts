/*
 * Labels in Chinese the tool calls and timings of an answer.
 */
import type * as en from '../../en/chat/assistant-message.ts'

/**
 * The three lines of `timings` explain `req`, `ttft` and `tps` by their labels, so they change
 * together.
 */
export const assistantMessage: typeof en.assistantMessage = {
  showToolCalls: '显示 {{count}} 个工具调用',
  collapseToolCalls: '折叠 {{count}} 个工具调用',
  totalDuration: '总耗时：{{duration}}',
  req: '请求 {{count}}',
  ttft: '首 token',
  tps: 'TPS',
  timings:
    '请求：本次回答的请求次数，以及最后一次的耗时\n首 token：最后一次请求返回首个 token 的用时\nTPS：每秒 token 数',
}
