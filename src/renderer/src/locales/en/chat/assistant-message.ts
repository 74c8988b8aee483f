/**
 * Counts and times below an answer. `timings` explains the short forms in `req`, `ttft` and `tps`
 * line by line, so it has to change together with them.
 */
export const assistantMessage = {
  showToolCalls: 'Show {{count}} tool call(s)',
  collapseToolCalls: 'Collapse {{count}} tool call(s)',
  totalDuration: 'Total: {{duration}}',
  req: 'Req {{count}}',
  ttft: 'TTFT',
  tps: 'TPS',
  timings:
    'Req: requests for this answer, and how long the last one took\nTTFT: time to its first token\nTPS: tokens per second',
}
