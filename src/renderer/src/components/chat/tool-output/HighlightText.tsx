/** Marks every place where the pattern stands in the text, letter for letter but for capitals. */
export function HighlightText({ text, pattern }: { text: string; pattern: string }) {
  if (!pattern) return text
  const pieces = text.split(new RegExp(`(${RegExp.escape(pattern)})`, 'gi'))
  return pieces.map((piece, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a line have no other name
    index % 2 ? <mark key={index}>{piece}</mark> : piece,
  )
}
