import { encodeText } from '#shared/encode-text.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'

const OLD_ENCODINGS = ['gb18030', 'windows-1252']
/** The second byte of a Chinese sign may be one of these. */
const SIGNS = /[[\\^{|]/g

/**
 * For a `grep` that looks at bytes: each letter that is not English also as texts from before Unicode have it. The server
 * makes the bytes, since scripts go there as UTF-8.
 */
export function quoteExpression(expression: string): string {
  const bytes = expression.replace(/[^\0-\x7f]/gu, writeForms)
  const numbered = bytes
    .replaceAll('\\', '\\\\')
    .replace(/[\x80-\xff]/g, (byte) => `\\0${byte.charCodeAt(0).toString(8)}`)
  return `"$(printf %b ${quoteForShell(numbered)})"`
}

/** A letter for each byte. */
function writeForms(letter: string): string {
  const old = OLD_ENCODINGS.flatMap((encoding) => {
    const bytes = encodeText(letter, encoding)
    return bytes ? Buffer.from(bytes).toString('latin1').replace(SIGNS, '\\$&') : []
  })
  return `(${[Buffer.from(letter).toString('latin1'), ...old].join('|')})`
}
