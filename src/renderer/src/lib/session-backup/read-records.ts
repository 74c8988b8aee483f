/** So much of a file is read at a time. */
const PIECE_BYTES = 16 * 1024 * 1024

/** As a backup begins, and as each of its conversations ends. Within a text, a line break is escaped. */
const BEGINNING = '[\n  {'
const END = '\n  }'

/**
 * What a file of JSON holds. The conversations of many years are longer together than a text may be, so those of a backup are
 * read as it was written: a few at a time.
 */
export async function readRecords(file: Blob, pieceBytes = PIECE_BYTES): Promise<unknown> {
  if ((await file.slice(0, BEGINNING.length).text()) !== BEGINNING) return JSON.parse(await file.text())
  const decoder = new TextDecoder()
  let records: unknown[] = []
  let text = ''
  for (let at = 0; at < file.size; at += pieceBytes) {
    text += decoder.decode(await file.slice(at, at + pieceBytes).arrayBuffer(), { stream: true })
    const end = text.lastIndexOf(END)
    if (end < 0) continue
    // Without the bracket or the comma in front of them.
    records = records.concat(JSON.parse(`[${text.slice(1, end + END.length)}]`))
    text = text.slice(end + END.length)
  }
  // All that is left of a backup is its closing bracket.
  return records.concat(JSON.parse(`[${text.replace(/^,/, '')}`))
}
