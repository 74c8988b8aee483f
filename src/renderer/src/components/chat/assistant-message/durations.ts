/** "850ms", "1.2s", "12s" */
export function formatMs(ms: number): string {
  if (ms < 1000) return `${Math.round(ms)}ms`
  // Seconds keep one decimal below ten: 1234 gives "1.2s", 12345 gives "12s".
  return `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)}s`
}
