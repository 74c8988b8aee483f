/**
 * Words as they are copied by hand: with plain quotes, hyphens and blanks where the document has those of a typesetter. Each
 * sign stays one sign, so that places are the same.
 */
const asTyped = (text) =>
  text
    .replace(/[\u00a0\u2007\u202f]/g, ' ')
    .replace(/[‘’‚]/g, "'")
    .replace(/[“”„]/g, '"')
    .replace(/[\u00ad‐‑–]/g, '-')

/**
 * Scripts without blanks between words, or with endings that are attached to them: there a word may begin at each letter.
 */
const RUN_ON = ['Han', 'Hira', 'Kana', 'Hang', 'Thai', 'Laoo', 'Khmr', 'Mymr']
const LETTER = `[[\\p{L}\\p{M}\\p{N}]--[${RUN_ON.map((script) => `\\p{scx=${script}}`).join('')}]]`
const HYPHEN = '[_\\-\\u00ad‐‑]'
const BLANK = '[ \\u00a0\\u2009\\u202f]'

/** Places within a word or a number: "Berg|mann", "e-|mail", "FIRST_|NAME", "1.|100", "1 |100". */
const WITHIN = new RegExp(
  [
    `(?<=${LETTER})(?=${LETTER})`,
    `(?<=\\p{L})(?=${HYPHEN}\\p{L})|(?<=\\p{L}${HYPHEN})(?=\\p{L})`,
    `(?<=\\d)(?=[.,'’]\\d)|(?<=\\d[.,'’])(?=\\d)`,
    `(?<=(?<!\\d)\\d{1,3})(?=${BLANK}\\d{3}(?!\\d))|(?<=(?<!\\d)\\d{1,3}${BLANK})(?=\\d{3}(?!\\d))`,
  ].join('|'),
  'vy',
)

/**
 * Each place where `words` stand: `{ start, end, whole }`. `whole` is what they are a part of, as "1.100 €" for "100 €", else
 * undefined. At the places in `breaks` something parts the text, such as a tab.
 */
export function findWords(text, words, breaks = new Set()) {
  const isWithin = (place) => {
    WITHIN.lastIndex = place
    return !breaks.has(place) && WITHIN.test(text)
  }
  const [typed, wanted] = [asTyped(text), asTyped(words)]
  const found = []
  for (let start = typed.indexOf(wanted); start >= 0; start = typed.indexOf(wanted, start + 1)) {
    const end = start + words.length
    let [first, last] = [start, end]
    while (isWithin(first)) first -= 1
    while (isWithin(last)) last += 1
    const isPart = first < start || last > end
    found.push({ start, end, whole: isPart ? text.slice(first, last) : undefined })
  }
  return found
}

/** A place with some words around it, from which one sees whether it is the one that was meant. */
export function showPlace(text, { start, end }) {
  const [before, after] = [text.slice(0, start), text.slice(end)]
  const [near, next] = [before.slice(-30), after.slice(0, 30)]
  const head = near === before ? near : `…${near.replace(/^\S*\s/, '')}`
  const tail = next === after ? next : `${next.replace(/\s\S*$/, '')}…`
  return `${head}[${text.slice(start, end)}]${tail}`.replace(/\s+/g, ' ').trim()
}
