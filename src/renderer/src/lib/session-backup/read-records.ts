/** So much of a file is read at a time. */
const PIECE_BYTES = 16 * 1024 * 1024

/**
 * How a backup begins, and how each of its conversations ends. Neither can stand within a text, where line breaks are
 * escaped.
 */
const BEGINNING = '[\n  {'
const END = '\n  }'

/**
 * What a file of JSON holds, a few records at a time. The conversations of many years are longer together than a text may
 * be, and take several times as much room once they are read. So a backup is read piece by piece, by the form in which it
 * was written.
 */
export async function* readRecords(file: Blob, pieceBytes = PIECE_BYTES): AsyncGenerator<unknown[]> {
  if ((await file.slice(0, BEGINNING.length).text()) !== BEGINNING) {
    const content: unknown = JSON.parse(await file.text())
    yield Array.isArray(content) ? content : [content]
    return
  }
  const decoder = new TextDecoder()
  let text = ''
  for (let at = 0; at < file.size; at += pieceBytes) {
    text += decoder.decode(await file.slice(at, at + pieceBytes).arrayBuffer(), { stream: true })
    const end = text.lastIndexOf(END)
    if (end < 0) continue
    // Leaves out the bracket or the comma in front of the records.
    yield JSON.parse(`[${text.slice(1, end + END.length)}]`)
    text = text.slice(end + END.length)
  }
  // Behind the last conversation of a backup, only the closing bracket is left.
  yield JSON.parse(`[${text.replace(/^,/, '')}`)
}
