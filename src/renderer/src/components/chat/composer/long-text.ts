/** As many characters as a field takes without a pause. */
export const LONGEST_IN_FIELD = 30_000

/** Splits a text that was sent into what can be edited and the rest, such as a pasted log, which stays as it is. */
export function splitLongText(text: string): [string, string] {
  if (text.length <= LONGEST_IN_FIELD) return [text, '']
  const end = ['\n\n', '\n'].map((mark) => text.lastIndexOf(mark, LONGEST_IN_FIELD)).find((at) => at > 0)
  return [text.slice(0, end ?? LONGEST_IN_FIELD), text.slice(end ?? LONGEST_IN_FIELD)]
}
