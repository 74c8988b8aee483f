/**
 * JSON that others wrote. Its length says little of the room that it takes once it is read: a list within a list is one
 * letter, and takes that of seventy.
 */
const ROOM_OF_A_VALUE = 128
/**
 * Marks the bytes that stand before a value. Line feeds count as well, since a streamed message may have any number of empty
 * lines.
 */
const BEFORE_A_VALUE = Uint8Array.from({ length: 256 }, (_, byte) =>
  '[{,\n'.includes(String.fromCharCode(byte)) ? 1 : 0,
)
/** No real answer comes near it. */
export const MOST_ROOM = 150_000_000
/** A text this short cannot hold values that take too much room. */
const SHORT = 1_000_000

/** How much memory a text, or a part of one, may take once it is read. */
export function roomOf(text: Uint8Array): number {
  let values = 0
  // A plain loop over the indices takes a tenth of the time of any other.
  for (let index = 0; index < text.length; index++) values += BEFORE_A_VALUE[text[index] ?? 0] ?? 0
  return text.length + values * ROOM_OF_A_VALUE
}

/** Fails for what is no JSON, and for more than this application would ever be sent. */
export function parseForeignJson(text: string): unknown {
  if (text.length > SHORT && roomOf(Buffer.from(text)) > MOST_ROOM)
    throw Object.assign(new Error('The JSON holds too many values.'), { code: 'EFBIG' })
  // Some editors and systems put a byte order mark in front.
  return JSON.parse(text.replace(/^\uFEFF/, ''))
}

/** Nothing for whatever `parseForeignJson` refuses. */
export function readForeignJson(text: string): unknown {
  try {
    return parseForeignJson(text)
  } catch {
    return undefined
  }
}
