/** Stands before the end of a longer output. */
export const EARLIER_OUTPUT = '[...]\n'

/** What a command has printed; of more than that only the end, where one sees what goes on. */
export function keepLatest(output: string, limit: number): string {
  if (output.length <= limit) return output
  // Half of it, so that not every further piece copies the text; and from the beginning of a line.
  const half = output.slice(-limit / 2)
  const start = half.indexOf('\n') + 1
  return EARLIER_OUTPUT + (start < half.length ? half.slice(start) : half)
}
