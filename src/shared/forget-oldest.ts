/** Keeps the latest `most` entries. Made for what is asked about either soon or never. */
export function forgetOldest(known: Map<unknown, unknown> | Set<unknown>, most: number): void {
  for (const oldest of known.keys()) {
    if (known.size <= most) return
    known.delete(oldest)
  }
}
