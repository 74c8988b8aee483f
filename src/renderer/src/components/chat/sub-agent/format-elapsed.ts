/** "850ms", "12.3s", "1m2s" */
export function formatElapsed(ms: number): string {
  if (ms < 1000) return `${Math.round(ms)}ms`
  if (ms < 60_000) return `${(ms / 1000).toFixed(1)}s`
  // Rounding comes before the split, so 119600 ms becomes 120 seconds and reads "2m0s", not
  // "1m60s".
  const seconds = Math.round(ms / 1000)
  return `${Math.floor(seconds / 60)}m${seconds % 60}s`
}
