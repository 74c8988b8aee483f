/** Models fill the input of a call as they like, and while it arrives it is incomplete: nothing in it is certain. */

/** Texts as they are, anything else as JSON; nothing for what is missing. */
export function textOf(value: unknown): string {
  if (value === undefined || value === null) return ''
  return typeof value === 'string' ? value : JSON.stringify(value)
}

export function pathOf(input: Record<string, unknown>): string {
  return textOf(input.file_path ?? input.path)
}

export function countLines(text: string): number {
  let lines = 1
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines++
  return lines
}
