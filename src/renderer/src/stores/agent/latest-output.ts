/** Shows that the beginning of an output was left out. */
export const EARLIER_OUTPUT = '[...]\n'

/** Keeps only the end of an output that is longer than the limit, since that shows what is going on. */
export function keepLatest(output: string, limit: number): string {
  if (output.length <= limit) return output
  // Shortened to half the limit, so that not every further piece copies the text, and to the beginning of a line.
  const half = output.slice(-limit / 2)
  const start = half.indexOf('\n') + 1
  return EARLIER_OUTPUT + (start < half.length ? half.slice(start) : half)
}
