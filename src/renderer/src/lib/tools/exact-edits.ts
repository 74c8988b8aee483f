/**
 * Replaces exact texts in a file's content and leaves everything else of it as it was. Models write line feeds,
 * whatever ends the lines of the file; so unless an edit names carriage returns itself, both mean the same.
 */
export interface ExactEdit {
  oldText: string
  newText: string
  /** Every occurrence, not just the first. */
  isEverywhere: boolean
}

/** Nothing when the old text does not occur. An empty one stands for the beginning of the content. */
export function applyEdit(
  content: string,
  { oldText, newText, isEverywhere }: ExactEdit,
): string | undefined {
  const isLiteral = /\r/.test(oldText + newText) || !content.includes('\r\n')
  const lineEndAt = (offset: number) => (isLiteral ? '\n' : findLineEnd(content, offset))
  const fitted = (offset: number) => newText.replaceAll('\n', lineEndAt(offset))
  // Behind a byte-order mark, which is no part of the text.
  if (!oldText) return content.replace(/^\ufeff?/, (mark) => mark + fitted(0))

  const escaped = oldText.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const pattern = new RegExp(
    isLiteral ? escaped : escaped.replaceAll('\n', '\\r?\\n'),
    isEverywhere ? 'g' : '',
  )
  if (content.search(pattern) < 0) return undefined
  return content.replace(pattern, (_found, offset: number) => fitted(offset))
}

/** The end of the line at this place, or of the one before when it is the last. */
function findLineEnd(content: string, offset: number): string {
  const next = content.indexOf('\n', offset)
  const end = next < 0 ? content.lastIndexOf('\n') : next
  return content[end - 1] === '\r' ? '\r\n' : '\n'
}
