/** The language of a text, and the side from which it is read. */
import { Refusal } from './command-line.mjs'

/**
 * The full code of the language that an agent names, as office programs write it: "de-DE" for "de". Undefined where none was
 * named.
 */
export function readLanguage(code) {
  if (code === undefined) return undefined
  const known = /^[a-z]{2,3}(-\w{2,8})*$/i.test(code) && new Intl.Locale(code).maximize()
  if (!known?.region)
    throw new Refusal(`"${code}" is no code of a language. Write one such as de, pt-BR or ar.`)
  return `${known.language}-${known.region}`
}

const SCRIPTS = ['Arab', 'Hebr', 'Syrc', 'Thaa', 'Nkoo']
const FROM_RIGHT = `[${SCRIPTS.map((script) => `\\p{scx=${script}}`).join('')}]`
const READ_FROM_RIGHT = new RegExp(`(?=\\p{L})${FROM_RIGHT}`, 'v')

/**
 * Whether a text is read from the right, as it is when at least half of its words are. `around` says so for the whole in
 * which it stands, and holds for texts without words, such as numbers. Within a text from the right, one such word is
 * enough. Within one from the left, the first word has to be one, too, which it is not in "Buyer: محمد علي".
 */
export function isFromRight(text, around) {
  const words = text.split(/\s+/).filter((word) => /\p{L}/u.test(word))
  const isRight = (word) => READ_FROM_RIGHT.test(word)
  if (!words.length) return around ?? false
  if (around) return words.some(isRight)
  return words.filter(isRight).length * 2 >= words.length && (around === undefined || isRight(words[0]))
}

/** Whether a new text is read from the right. Its language says so even where most of its words are names of products. */
export const isWrittenFromRight = (text, language) =>
  (language !== undefined && SCRIPTS.includes(new Intl.Locale(language).maximize().script)) ||
  isFromRight(text)

const LETTER = `[[\\p{L}\\p{M}\\p{N}]--${FROM_RIGHT}]`
const FROM_LEFT = new RegExp(
  `(\\+?${LETTER}+(?:(?: ?\\(\\d+\\) ?| |[\\-–_.,:\\/&@'’+?=%#~]+)${LETTER}+)*)`,
  'v',
)

/**
 * Splits a text that is read from the right: every second part is a number, a name or an address that is read from the left. In
 * front of numbers with blanks or hyphens stands an invisible sign, without which "+49 431 77" would show as "77 431 49+".
 */
export const splitFromRight = (text) =>
  text
    .replace(/\u200e(?=[+\d])/g, '')
    .split(FROM_LEFT)
    .map((part, index) => (index % 2 && /^[+\d].*[^\d.,:/]/u.test(part) ? `\u200e${part}` : part))
