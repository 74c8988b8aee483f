/** A long text in pieces of this length, at least one; a letter of two halves stays whole. */
export function* cutIntoPieces(text: string, length: number): Generator<string> {
  let start = 0
  while (text.length - start > length) {
    let end = start + length
    if (/[\uD800-\uDBFF]/.test(text[end - 1] ?? '')) end++
    yield text.slice(start, end)
    start = end
  }
  yield text.slice(start)
}

/** How much of a text is hashed at once: see `replaces` in `services/file-operations.ts`. */
export const HASHED_LENGTH = 100_000
