import type * as en from '../../en/chat/assistant-message.ts'

export const assistantMessage: typeof en.assistantMessage = {
  showToolCalls: '显示 {{count}} 个工具调用',
  collapseToolCalls: '折叠 {{count}} 个工具调用',
  totalDuration: '总耗时：{{duration}}',
  req: '请求 {{count}}',
  ttft: '首 token',
  tps: 'TPS',
}
