/**
 * Tells Chinese from Western texts in encodings from before Unicode. A Chinese sign has two bytes, of which the second may
 * be a letter. An umlaut with the letter behind it looks like one, but hardly any such pair is one of the usual signs. "€"
 * is a single byte in both, and rare signs have four.
 */
export function isChinese(bytes) {
  let [usual, rare] = [0, 0]
  for (let at = 0; at < bytes.length; at += 1) {
    const first = bytes[at]
    if (first <= 0x80) continue
    if (isOfFour(bytes, at)) {
      at += 3
      continue
    }
    at += 1
    const second = bytes[at] ?? 0
    if (first === 0xff || second < 0x40 || second === 0x7f || second === 0xff) return false
    if (first > 0xa0 && first < 0xd8 && second > 0xa0) usual += 1
    else rare += 1
  }
  return usual > rare
}

const isDigit = (byte) => byte >= 0x30 && byte <= 0x39

/** Whether a sign with four bytes begins at `at`. */
export const isOfFour = (bytes, at) =>
  bytes[at] > 0x80 && isDigit(bytes[at + 1]) && bytes[at + 2] > 0x80 && isDigit(bytes[at + 3])
