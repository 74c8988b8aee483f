/** The numbers that Word writes before paragraphs: they stand nowhere in the file, and contracts are cited by them. */
import { find, findAll, get } from './xml.mjs'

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

/** "a" to "z", then "aa", "bb" and so on. */
const letters = (alphabet) => (number) =>
  number > 0 ? alphabet[(number - 1) % alphabet.length].repeat(Math.ceil(number / alphabet.length)) : '0'
const fromList = (signs) => (number) => signs[number - 1] ?? String(number)
/** Numbers from a row of signs, which begins again after the last one. */
const round = (signs) => (number) => signs[(number - 1) % signs.length] ?? String(number)
const fromSign = (first, last) => (number) =>
  number > 0 && number <= last ? String.fromCodePoint(first.codePointAt(0) + number - 1) : String(number)
const digits = (signs) => (number) => String(number).replace(/\d/g, (digit) => signs[digit])

/** "二十三": each figure before what it counts. */
function counting(figures, units) {
  return (number) => {
    if (number < 1 || number > 9999) return String(number)
    const places = [...String(number)].map(Number)
    const text = places
      .map((digit, index) =>
        digit ? figures[digit] + ['', ...units][places.length - 1 - index] : figures[0],
      )
      .join('')
    const [zero] = figures
    return text.replace(new RegExp(`${zero}+`, 'g'), zero).replace(new RegExp(`(.)${zero}$`), '$1')
  }
}
const chinese = counting('零一二三四五六七八九', '十百千')
const toChinese = (number) => chinese(number).replace(/^一十/, '十')

const WORDS =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const ORDINALS = {
  one: 'first',
  two: 'second',
  three: 'third',
  five: 'fifth',
  eight: 'eighth',
  nine: 'ninth',
  twelve: 'twelfth',
}

function inWords(number) {
  const ten = TENS[Math.floor(number / 10) - 2]
  return ten ? ten + (number % 10 ? `-${WORDS[number % 10]}` : '') : WORDS[number]
}

const inOrder = (words) =>
  words.replace(/[a-z]+$/, (word) => ORDINALS[word] ?? `${word.replace(/y$/, 'ie')}th`)

const spelt = (write) => (number) =>
  number < 100 ? write(inWords(number)).replace(/^./, (letter) => letter.toUpperCase()) : String(number)

const ending = (number) => (/1.$/.test(number) ? 'th' : ({ 1: 'st', 2: 'nd', 3: 'rd' }[number % 10] ?? 'th'))

const FORMATS = {
  lowerLetter: letters('abcdefghijklmnopqrstuvwxyz'),
  upperLetter: letters('ABCDEFGHIJKLMNOPQRSTUVWXYZ'),
  lowerRoman: toRoman,
  upperRoman: (number) => toRoman(number).toUpperCase(),
  decimalZero: (number) => String(number).padStart(2, '0'),
  ordinal: (number) => `${number}${ending(number)}`,
  cardinalText: spelt(String),
  ordinalText: spelt(inOrder),
  numberInDash: (number) => `- ${number} -`,
  decimalFullWidth: digits('０１２３４５６７８９'),
  decimalEnclosedCircle: fromSign('①', 20),
  decimalEnclosedCircleChinese: fromSign('①', 20),
  decimalEnclosedParen: fromSign('⑴', 20),
  decimalEnclosedFullstop: fromSign('⒈', 20),
  chineseCounting: toChinese,
  chineseCountingThousand: toChinese,
  taiwaneseCounting: toChinese,
  taiwaneseCountingThousand: toChinese,
  japaneseCounting: toChinese,
  chineseLegalSimplified: counting('零壹贰叁肆伍陆柒捌玖', '拾佰仟'),
  ideographLegalTraditional: counting('零壹貳參肆伍陸柒捌玖', '拾佰仟'),
  ideographDigital: digits('〇一二三四五六七八九'),
  ideographTraditional: fromList('甲乙丙丁戊己庚辛壬癸'),
  ideographZodiac: fromList('子丑寅卯辰巳午未申酉戌亥'),
  aiueoFullWidth: round(
    'アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン',
  ),
  irohaFullWidth: round(
    'イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン',
  ),
  ganada: round('가나다라마바사아자차카타파하'),
  koreanDigital: digits('영일이삼사오육칠팔구'),
  russianLower: letters('абвгдежзиклмнопрстуфхцчшщыэюя'),
  russianUpper: letters('АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ'),
  arabicAlpha: letters('أبتثجحخدذرزسشصضطظعغفقكلمنهوي'),
  arabicAbjad: letters('ابجدهوزحطيكلمنسعفصقرشتثخذضظغ'),
  none: () => '',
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
  /** The levels that have had an entry. At its first entry, a list with its own start does not go on from another list. */
  const begun = new Set()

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
      if (starts[level] !== undefined && !begun.has(`${id} ${level}`)) count[level] = undefined
      begun.add(`${id} ${level}`)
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
