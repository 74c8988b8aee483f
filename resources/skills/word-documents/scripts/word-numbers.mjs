/** The numbers that Word writes before paragraphs: they stand nowhere in the file, and contracts are cited by them. */
import { find, findAll, get } from './shared/xml.mjs'

const CHINESE = '零一二三四五六七八九'
const ROMAN = [
  ['m', 1000],
  ['cm', 900],
  ['d', 500],
  ['cd', 400],
  ['c', 100],
  ['xc', 90],
  ['l', 50],
  ['xl', 40],
  ['x', 10],
  ['ix', 9],
  ['v', 5],
  ['iv', 4],
  ['i', 1],
]

/**
 * The keys are the values that numFmt can have here. A format without an entry, such as plain
 * decimal, falls back to String where the label is built.
 */
const FORMATS = {
  // Letters repeat and do not carry: 26 gives "z", 27 "aa", 28 "bb" and 53 "aaa".
  lowerLetter: (number) => String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26)),
  lowerRoman: toRoman,
  decimalZero: (number) => String(number).padStart(2, '0'),
  chineseCounting: toChinese,
  chineseCountingThousand: toChinese,
  japaneseCounting: toChinese,
}
FORMATS.upperLetter = (number) => FORMATS.lowerLetter(number).toUpperCase()
FORMATS.upperRoman = (number) => toRoman(number).toUpperCase()

/**
 * Takes the largest sign that still fits, so ROMAN must stay in falling order: 14 gives "x", then
 * "iv". Zero gives an empty text.
 */
function toRoman(number) {
  let text = ''
  for (const [sign, value] of ROMAN) {
    while (number >= value) {
      text += sign
      number -= value
    }
  }
  return text
}

/**
 * A single ten drops its digit: 10 gives "十", 11 "十一", 20 "二十", and 0 gives "零". From 100 on the
 * number stays in digits.
 */
function toChinese(number) {
  if (number >= 100) return String(number)
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return `${tens > 1 ? CHINESE[tens] : ''}${tens ? '十' : ''}${ones || !tens ? CHINESE[ones] : ''}`
}

/** Answers what stands before the next paragraph of a list: "•" or, for example, "4.2" or "(a)". */
export function createNumbers(numbering) {
  // Counts belong to the abstract numbering, so two lists that share one go on counting together.
  // The ids in "started" belong to the single lists.
  const counts = new Map()
  const started = new Set()
  return (id, level) => {
    const number = findAll(numbering, 'num').find((num) => get(num, 'numId') === id)
    const kind = get(find(number, 'abstractNumId'), 'val')
    const abstract = findAll(numbering, 'abstractNum').find((each) => get(each, 'abstractNumId') === kind)
    const levels = Object.fromEntries(findAll(abstract, 'lvl').map((each) => [get(each, 'ilvl'), each]))
    if (!counts.has(kind)) counts.set(kind, [])
    const count = counts.get(kind)
    // The overrides are applied at the first paragraph of an id only; otherwise each later one
    // would begin anew.
    if (!started.has(id)) {
      started.add(id)
      for (const change of findAll(number, 'lvlOverride')) {
        if (find(change, 'startOverride')) count[get(change, 'ilvl')] = undefined
      }
    }
    const startOf = (each) => Number(get(find(levels[each], 'start'), 'val') ?? 1)
    // One less than the start is assumed before the first paragraph, so a list that starts at 5
    // shows 5 first.
    count[level] = (count[level] ?? startOf(level) - 1) + 1
    // Cuts off the deeper levels: after 1.2, a new 2 at the top makes the next one below it 2.1
    // and not 2.3.
    count.length = level + 1
    const format = get(find(levels[level], 'numFmt'), 'val')
    if (!format || format === 'bullet') return '•'
    if (format === 'none') return ''
    const isPlain = find(levels[level], 'isLgl') !== undefined
    // Places in the pattern count from one, levels from zero: "%1.%2" reads count[0] and count[1].
    // A level that has had no paragraph yet shows its start.
    return (get(find(levels[level], 'lvlText'), 'val') ?? `%${level + 1}.`).replace(/%(\d)/g, (_, place) => {
      const each = Number(place) - 1
      const own = isPlain ? undefined : FORMATS[get(find(levels[each], 'numFmt'), 'val')]
      return (own ?? String)(count[each] ?? startOf(each))
    })
  }
}
