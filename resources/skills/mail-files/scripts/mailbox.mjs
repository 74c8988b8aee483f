/** Many mails in one file (.mbox). It may hold those of twenty years, and is never read as a whole. */
import { createReadStream } from 'node:fs'
import { buffer } from 'node:stream/consumers'

const BEGINNING = /\nFrom [^\n]*\d{4}[^\n]*\n/g

/** Answers a function for each of its mails, which reads the bytes of that one. */
export async function openMailbox(path) {
  const found = []
  // Begins with a line end, since `BEGINNING` needs one before each mail, also before the first.
  let rest = '\n'
  let place = -1
  for await (const piece of createReadStream(path, { encoding: 'latin1', highWaterMark: 1 << 20 })) {
    const text = rest + piece
    const end = text.lastIndexOf('\n')
    for (const { 0: line, index } of text.slice(0, end + 1).matchAll(BEGINNING))
      found.push({ before: place + index, start: place + index + line.length })
    rest = text.slice(end)
    place += end
  }
  const length = place + rest.length
  return found.map(({ start }, index) => {
    const end = found[index + 1]?.before ?? length
    return () => buffer(createReadStream(path, { start, end: Math.max(start, end) - 1 }))
  })
}
