/** Marks every place where the pattern stands in the text, letter for letter but for capitals. */
export function HighlightText({ text, pattern }: { text: string; pattern: string }) {
  if (!pattern) return text
  // Escaped by hand: the user's browser may be older than `RegExp.escape`, which came with Chromium 136.
  const literal = pattern.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  const pieces = text.split(new RegExp(`(${literal})`, 'gi'))
  return pieces.map((piece, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a line have no other name
    index % 2 ? <mark key={index}>{piece}</mark> : piece,
  )
}
