/** Of what is mostly asked about soon or never, only the latest has to be known. */
export function forgetOldest(known: Map<unknown, unknown> | Set<unknown>, most: number): void {
  for (const oldest of known.keys()) {
    if (known.size <= most) return
    known.delete(oldest)
  }
}
