export const assistantMessage = {
  showToolCalls: 'Show {{count}} tool call(s)',
  collapseToolCalls: 'Collapse {{count}} tool call(s)',
  totalDuration: 'Total: {{duration}}',
  req: 'Req {{count}}',
  ttft: 'TTFT',
  tps: 'TPS',
}
