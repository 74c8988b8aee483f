/** So much of a file is read at a time. */
const PIECE_BYTES = 16 * 1024 * 1024

/** As a backup begins, and as each of its conversations ends. Within a text, a line break is escaped. */
const BEGINNING = '[\n  {'
const END = '\n  }'

/**
 * What a file of JSON holds, a few records at a time. The conversations of many years are longer together than a text may
 * be, and take several times as much room once they are read. So those of a backup are read as it was written.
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
    // Without the bracket or the comma in front of them.
    yield JSON.parse(`[${text.slice(1, end + END.length)}]`)
    text = text.slice(end + END.length)
  }
  // All that is left of a backup is its closing bracket.
  yield JSON.parse(`[${text.replace(/^,/, '')}`)
}
