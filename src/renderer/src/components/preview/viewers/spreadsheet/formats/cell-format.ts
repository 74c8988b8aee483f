/** How a number stands in a cell: as the workbook wants it shown, and as the user types it. */
import { SSF } from '@e965/xlsx'
import { escapeDateCode, LOCAL_DATE } from './date-code.ts'
import { createDateReader } from './read-date.ts'

export interface CellFormat {
  show(value: number): string
  /** The text that the cell's editor begins with. Nothing is missing in it, while `show` may leave out the seconds. */
  write(value: number): string
  /** What it cannot read stays a text. */
  read(typed: string): number | string
}

/**
 * Built-in formats, by the number that stands for them in files: those that depend on the country, and 47, whose code the
 * package has without the colon. The package knows the codes of the others.
 */
const BUILT_IN = new Map([
  [14, LOCAL_DATE],
  [22, `${LOCAL_DATE} h:mm`],
  [47, 'mm:ss.0'],
  [30, 'm-d-yy'],
  [31, 'yyyy年m月d日'],
  [32, 'h时mm分'],
  [33, 'h时mm分ss秒'],
  ...[27, 36, 50, 52, 57].map((id) => [id, 'yyyy年m月'] as const),
  ...[28, 29, 51, 53, 54, 58].map((id) => [id, 'm月d日'] as const),
  ...[34, 55].map((id) => [id, '上午/下午h时mm分'] as const),
  ...[35, 56].map((id) => [id, '上午/下午h时mm分ss秒'] as const),
])
/** No program writes longer format codes. */
const LONGEST_CODE = 255

/** All programs calculate with a digit or two more than they show: 3.4 is stored as 3.4000000000000004. Whole numbers are exact. */
const writeNumber = (value: number) =>
  String(Number.isSafeInteger(value) ? value : Number(value.toPrecision(15))).replace('e', 'E')

/** The format of cells that have no other: numbers show as they are. */
export const GENERAL: CellFormat = { show: writeNumber, write: writeNumber, read: readNumber }
const TEXT: CellFormat = { ...GENERAL, read: (typed) => typed }

/** `format` is a format's code, or the number of a built-in one. */
export function createCellFormat(format: string | number, isFrom1904 = false): CellFormat {
  const code = typeof format === 'string' ? format : (BUILT_IN.get(format) ?? SSF.get_table()[format] ?? '')
  if (code === '@') return TEXT
  if (!code || code.length > LONGEST_CODE || /^General$/i.test(code)) return GENERAL
  // Chinese programs call the day of the week "aaa".
  if (SSF.is_date(code.replace(/a{3,4}/gi, 'd'))) return createDateFormat(escapeDateCode(code), isFrom1904)
  const show = (value: number) =>
    showAs(code, Number.isInteger(value) || /\[[<>=]/.test(code) ? value : value * AS_15_DIGITS, false, value)
  return /%/.test(code.replace(/"[^"]*"|\\./g, ''))
    ? { show, write: (value) => `${Number((value * 100).toPrecision(15))}%`, read: readPercent }
    : { show, write: String, read: readAmount }
}

/** Programs round by the 15 digits that they know: 2.675, which is stored as a little less, becomes 2.68. */
const AS_15_DIGITS = 1 + 1e-15

function createDateFormat(code: string, isFrom1904: boolean): CellFormat {
  const show = (value: number) => showAs(code, value, isFrom1904)
  const readDate = createDateReader(code, isFrom1904)
  return {
    show,
    write(value) {
      const shown = show(value)
      const isWhole = Math.abs((readDate(shown) ?? Number.NaN) - value) < SHORTEST_TIME
      if (isWhole) return shown
      const time = value < 1 || /\[[hms]+\]/i.test(code) ? '[h]:mm:ss' : 'yyyy-mm-dd hh:mm:ss'
      return showAs(Number.isInteger(value) ? 'yyyy-mm-dd' : time, value, isFrom1904)
    },
    read: (typed) => readDate(typed) ?? readNumber(typed),
  }
}

/** In days: about a tenth of a second. */
const SHORTEST_TIME = 1e-6

/** A number that the format hides, or does not fit, is shown as it is stored. */
function showAs(code: string, value: number, date1904 = false, stored = value): string {
  try {
    return SSF.format(code, value, { date1904 }).trim() || String(stored)
  } catch {
    return String(stored)
  }
}

/** Longer numbers would lose some of their digits, and those with a needless zero ("007") are codes: both stay texts. */
const NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d{1,14})?$/

function readNumber(typed: string): number | string {
  return NUMBER.test(typed) ? Number(typed) : typed
}

/** Also takes an amount as it is shown: "$1,234.50". */
function readAmount(typed: string): number | string {
  const digits = typed.replace(/[\s$€£¥]/g, '')
  const isGrouped = /^-?\d{1,3}(?:,\d{3})+(?:\.\d+)?$/.test(digits)
  const number = readNumber(isGrouped ? digits.replaceAll(',', '') : digits.replace(/,(?=\d+$)/, '.'))
  return typeof number === 'number' ? number : typed
}

/** "5%", "5" and "0.05" are the same. */
function readPercent(typed: string): number | string {
  const number = readAmount(typed.replace(/\s*%$/, ''))
  if (typeof number === 'string') return typed
  // The number is not divided by 100, since some would then get a long row of digits.
  return typed.endsWith('%') || Math.abs(number) >= 1 ? Number(`${number}e-2`) : number
}
