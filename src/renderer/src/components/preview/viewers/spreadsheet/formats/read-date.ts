/** Dates and times as people type them, in the order of the cell's own format where they could mean two days. */
import { LOCAL_DATE, lettersOf } from './date-code.ts'

const DAY_SECONDS = 86_400
/** Workbooks count from the last day of 1899 or the first of 1904, and the former take 1900 for a leap year. */
const DAYS_TO_1970 = 25_569
const DAYS_TO_1904 = 1462
const DAYS_TO_MARCH_1900 = 61

const HALF = String.raw`(上午|下午|[ap]\.?m\.?|[ap])`
const TIME = new RegExp(
  String.raw`(?:^|[\sT])${HALF}?\s*(\d+)(?::(\d{1,2}(?:\.\d+)?))?(?::(\d{1,2}(?:\.\d+)?))?\s*${HALF}?$`,
  'i',
)

/** Answers the value of the cell, or nothing when the text is neither date nor time. */
export function createDateReader(code: string, isFrom1904: boolean) {
  const letters = lettersOf(code)
  const order = letters.replace(/hm?s?|ms/, '')
  const isMinutes = !letters.includes('h') && letters.includes('ms')
  return (typed: string): number | undefined => {
    const text = writeSigns(typed)
    const found = TIME.exec(text)
    // A number without minutes or "pm" is not taken for a time: it may be the year.
    const time = found?.[1] || found?.[3] || found?.[5] ? found : undefined
    const seconds = time ? readTime(time, isMinutes) : 0
    const date = text.slice(0, time?.index)
    const day = time && !date ? 0 : readDay(date, order, isFrom1904)
    // One division, which gives the same digits as in other programs.
    return day === undefined || seconds === undefined
      ? undefined
      : (day * DAY_SECONDS + seconds) / DAY_SECONDS
  }
}

/** Writes "2024年3月5日 10时30分" with the signs that other dates have, as "2024-3-5 10:30". */
const writeSigns = (typed: string) =>
  typed
    .trim()
    .replace(/[年月](?=\d)/g, '-')
    .replace(/[时時点分](?=\d)/g, ':')
    .replace(/[时時点]/g, ':00')
    .replace(/[年月日号分秒]/g, ' ')
    .trim()

function readTime([, before, first, second, third, behind]: RegExpExecArray, isMinutes: boolean) {
  const half = before ?? behind
  const parts = [first, second, third].map((part) => Number(part ?? 0))
  const [hours = 0, minutes = 0, seconds = 0] =
    isMinutes && third === undefined && !half ? [0, ...parts] : parts
  if ((!isMinutes && minutes >= 60) || seconds >= 60 || (half && (hours < 1 || hours > 12))) return undefined
  const later = half ? (/^(?:p|下)/i.test(half) ? 12 : 0) - (hours === 12 ? 12 : 0) : 0
  return (hours + later) * 3600 + minutes * 60 + seconds
}

/** Years of two digits are those from 1930 to 2029. */
function readDay(text: string, order: string, isFrom1904: boolean): number | undefined {
  const date = /^[\p{L}\d\s,./-]+$/u.test(text) ? findParts(text, order) : undefined
  if (!date) return undefined
  const [year, month, day] = date
  const fullYear = year < 30 ? year + 2000 : year < 100 ? year + 1900 : year
  const found = new Date(Date.UTC(fullYear, month - 1, day))
  // There is no 31st of June.
  if (found.getUTCMonth() !== month - 1 || found.getUTCDate() !== day) return undefined
  const count = found.getTime() / (DAY_SECONDS * 1000) + DAYS_TO_1970
  const value = isFrom1904 ? count - DAYS_TO_1904 : count < DAYS_TO_MARCH_1900 ? count - 1 : count
  return value < (isFrom1904 ? 0 : 1) ? undefined : value
}

type Parts = [year: number, month: number, day: number]

function findParts(text: string, order: string): Parts | undefined {
  const numbers = text.match(/\d+/g)?.map(Number) ?? []
  const [first = 0, second = 0, third = 0] = numbers
  const names = text.match(/\p{L}{3,}/gu)?.map(findMonth) ?? []
  const month = names.find((name) => name > 0)
  const hasDay = order.includes('d')
  const thisYear = new Date().getFullYear()
  if (names.includes(0)) return undefined
  if (month) {
    if (numbers.length === 2) return first > 31 ? [first, month, second] : [second, month, first]
    if (numbers.length !== 1) return undefined
    return first > 31 || !hasDay ? [first, month, 1] : [thisYear, month, first]
  }
  if (numbers.length === 3) {
    if (first > 31) return [first, second, third]
    return isDayFirst(first, second, text, order) ? [third, second, first] : [third, first, second]
  }
  if (numbers.length === 2 && order) {
    if (first > 31) return [first, second, 1]
    if (second > 31 || !hasDay) return [second, first, 1]
    return isDayFirst(first, second, text, order) ? [thisYear, second, first] : [thisYear, first, second]
  }
  return numbers.length === 1 && order === 'y' ? [first, 1, 1] : undefined
}

function isDayFirst(first: number, second: number, text: string, order: string): boolean {
  if (first > 12 || second > 12) return first > 12
  // A format such as "yyyy-mm-dd" does not tell whether "1/2" begins with the day. The date of this machine's country does.
  const known = /^(?:dm|md)/.test(order) ? order : lettersOf(LOCAL_DATE)
  return text.includes('.') || known.indexOf('d') < known.indexOf('m')
}

/** The names of months or weekdays in English, as workbooks show them, and in the language of this machine. */
const namesOf = (part: 'month' | 'weekday', days: Date[]) =>
  days.map((day) =>
    ['en', undefined].map((language) =>
      new Intl.DateTimeFormat(language, { [part]: 'long' }).format(day).toLowerCase(),
    ),
  )
const MONTHS = namesOf(
  'month',
  Array.from({ length: 12 }, (_, month) => new Date(2001, month, 1)),
)
const WEEKDAYS = namesOf(
  'weekday',
  Array.from({ length: 7 }, (_, day) => new Date(2001, 0, day + 1)),
)

/** Counted from 1; 0 for any other word, and -1 for a day of the week, which a date can do without. */
function findMonth(word: string): number {
  const isMeant = (names: string[]) => names.some((name) => name.startsWith(word.toLowerCase()))
  return MONTHS.findIndex(isMeant) + 1 || (WEEKDAYS.some(isMeant) ? -1 : 0)
}
