/**
 * Shortens large counts: 1234 becomes 1.2K, 2500000 becomes 2.5M, 999 stays.
 */
export function formatInstalls(installs: number): string {
  if (installs >= 1_000_000) return `${(installs / 1_000_000).toFixed(1)}M`
  if (installs >= 1000) return `${(installs / 1000).toFixed(1)}K`
  return String(installs)
}
