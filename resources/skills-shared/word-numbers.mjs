/** The numbers that Word writes before paragraphs: they stand nowhere in the file, and contracts are cited by them. */
import { find, findAll, get } from './xml.mjs'

const DIGITS = '零一二三四五六七八九'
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

/** Beyond the last sign Word goes on with figures. */
const fromList = (signs) => (number) => [...signs][number - 1] ?? String(number)
const fromSign = (first, last) => (number) =>
  number > 0 && number <= last ? String.fromCodePoint(first.codePointAt(0) + number - 1) : String(number)
const ending = (number) => (/1.$/.test(number) ? 'th' : ({ 1: 'st', 2: 'nd', 3: 'rd' }[number % 10] ?? 'th'))

const lowerLetter = (number) =>
  number > 0 ? String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26)) : '0'

const FORMATS = {
  lowerLetter,
  upperLetter: (number) => lowerLetter(number).toUpperCase(),
  lowerRoman: toRoman,
  upperRoman: (number) => toRoman(number).toUpperCase(),
  decimalZero: (number) => String(number).padStart(2, '0'),
  ordinal: (number) => `${number}${ending(number)}`,
  numberInDash: (number) => `- ${number} -`,
  decimalFullWidth: (number) =>
    String(number).replace(/\d/g, (digit) => String.fromCharCode(0xff10 + Number(digit))),
  decimalEnclosedCircle: fromSign('①', 20),
  decimalEnclosedCircleChinese: fromSign('①', 20),
  decimalEnclosedParen: fromSign('⑴', 20),
  decimalEnclosedFullstop: fromSign('⒈', 20),
  chineseCounting: toChinese,
  chineseCountingThousand: toChinese,
  taiwaneseCountingThousand: toChinese,
  taiwaneseCounting: toChinese,
  japaneseCounting: toChinese,
  ideographDigital: (number) => String(number).replace(/\d/g, (digit) => `〇${DIGITS.slice(1)}`[digit]),
  ideographTraditional: fromList('甲乙丙丁戊己庚辛壬癸'),
  ideographZodiac: fromList('子丑寅卯辰巳午未申酉戌亥'),
  aiueoFullWidth: fromList(
    'アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン',
  ),
  irohaFullWidth: fromList(
    'イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン',
  ),
  ganada: fromList('가나다라마바사아자차카타파하'),
  russianLower: fromList('абвгдежзиклмнопрстуфхцчшщыэюя'),
  russianUpper: fromList('АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ'),
  none: () => '',
}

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

function toChinese(number) {
  if (number < 1 || number > 9999) return String(number)
  const digits = [...String(number)].map(Number)
  const text = digits
    .map((digit, index) => (digit ? DIGITS[digit] + ['', '十', '百', '千'][digits.length - 1 - index] : '零'))
    .join('')
  return text
    .replace(/零+/g, '零')
    .replace(/(.)零$/, '$1')
    .replace(/^一十/, '十')
}

/**
 * Answers what stands before the next paragraph of a list: "•" or, for example, "4.2" or "(a)". `listOfStyle` tells the
 * list that a style has, since one list may leave its looks to the style of another.
 */
export function createNumbers(numbering, listOfStyle) {
  const byId = (name, key) => new Map(findAll(numbering, name).map((each) => [get(each, key), each]))
  const lists = byId('num', 'numId')
  const definitions = byId('abstractNum', 'abstractNumId')
  const known = new Map()
  const counts = new Map()

  /** The levels of a list, with what it changes in its definition. */
  const look = (id, isLinked = false) => {
    const list = lists.get(id)
    const kind = get(find(list, 'abstractNumId'), 'val')
    const definition = definitions.get(kind)
    const link = get(find(definition, 'numStyleLink'), 'val')
    const linked = link && !isLinked && look(listOfStyle(link), true)
    const levels = linked ? { ...linked.levels } : {}
    for (const level of findAll(definition, 'lvl')) levels[get(level, 'ilvl')] = level
    const starts = {}
    for (const change of findAll(list, 'lvlOverride')) {
      const [level, own] = [get(change, 'ilvl'), find(change, 'lvl')]
      if (own) levels[level] = own
      const start = find(change, 'startOverride')
      if (start) starts[level] = Number(get(start, 'val'))
    }
    return { kind, levels, starts }
  }
  const listOf = (id) => {
    if (!known.has(id)) known.set(id, look(id))
    return known.get(id)
  }

  return {
    /** Styles of headings belong to a level of their list. */
    levelOfStyle: (id, style) =>
      Object.entries(listOf(id).levels).find(([, level]) => get(find(level, 'pStyle'), 'val') === style)?.[0],

    next(id, level) {
      const { kind, levels, starts } = listOf(id)
      const settingOf = (each, name) => get(find(levels[each], name), 'val')
      const startOf = (each) => starts[each] ?? Number(settingOf(each, 'start') ?? 1)
      // Lists with the same definition go on where the other one has stopped.
      const count = counts.get(kind) ?? []
      counts.set(kind, count)
      if (starts[level] !== undefined && !count.begun?.has(`${id} ${level}`)) {
        count.begun = (count.begun ?? new Set()).add(`${id} ${level}`)
        count[level] = undefined
      }
      count[level] = (count[level] ?? startOf(level) - 1) + 1
      for (let deeper = level + 1; deeper < count.length; deeper += 1) {
        if (level < Number(settingOf(deeper, 'lvlRestart') ?? deeper)) count[deeper] = undefined
      }
      const format = settingOf(level, 'numFmt')
      if (format === 'bullet' || !levels[level]) return '•'
      const isPlain = find(levels[level], 'isLgl') !== undefined
      return (settingOf(level, 'lvlText') ?? `%${level + 1}.`).replace(/%(\d)/g, (_, place) => {
        const each = Number(place) - 1
        const own = isPlain ? undefined : FORMATS[settingOf(each, 'numFmt')]
        return (own ?? String)(count[each] ?? startOf(each))
      })
    },
  }
}
