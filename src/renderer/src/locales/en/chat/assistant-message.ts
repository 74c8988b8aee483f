export const assistantMessage = {
  showToolCalls: 'Show {{count}} tool calls',
  collapseToolCalls: 'Collapse {{count}} tool calls',
  totalDuration: 'Total: {{duration}}',
  req: 'Req {{count}}',
  ttft: 'TTFT',
  tps: 'TPS',
}
