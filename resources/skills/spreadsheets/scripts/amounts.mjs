/** Models give amounts as they have read them in mails and PDF files: as texts, which no sum counts. */
import { isInDoubt, readFigure, readUnit } from './shared/csv.mjs'

/** Finds a figure with few signs beside it, such as "ca. 50" and "EUR 500". One with zeros in front is a code. */
const HAS_FIGURE = /^(?!0\d|\+)\D{0,4}(?<!\p{L})\d[\d.,'’\s]*\D{0,4}$/u
const IS_AMOUNT = /^(?:[€$£¥￥]\s*\d[\d.,]*|-?\d[\d.,]*(?:[.,]\d\d|\s*[%€$£¥元]))$/

/** Whether a format shows numbers, and no days or times. */
const isOfFigures = (code) =>
  /[0#]/.test(code) && !/[ymdhs]/i.test(code.replace(/"[^"]*"|\\.|\[[^\]]*\]/g, ''))

/**
 * `code`: the format of the cell. `column`: what it is added up with. `hasFigures`: whether numbers belong there, as far as one knows
 * without a format. Answers the number of an amount, an empty object for what only looks like one, and nothing for other texts.
 */
export function createAmountReader() {
  const units = new Map()

  /** Undefined for an amount with another unit than its column: it cannot be added up with the others. */
  function readNumber(text, code = '', column) {
    const { before, figure, after } = readUnit(text)
    const unit = before || after
    const known = /[%€£¥￥元]|\$(?!\p{L}|[€£¥])/u.exec(code)?.[0] ?? units.get(column)
    const isOther = (unit === '%') !== (known === '%') || (unit && known && unit !== known)
    // A text with an "e", such as "1E5", is the code of an article and no number.
    if (isOther || isInDoubt(figure) || /e/i.test(figure)) return undefined
    if (unit) units.set(column, unit)
    const number = readFigure(figure, '.') ?? readFigure(figure, ',')
    return number !== undefined && unit === '%' ? number / 100 : number
  }

  return (text, { code: shown, column, hasFigures }) => {
    if (shown === '@') return undefined
    // Some programs write "General" for cells without a format.
    const code = shown === 'General' ? undefined : shown
    const isExpected = code ? isOfFigures(code) : hasFigures
    // Without a format, "1.10" may be a position in a list and stays a text. Whole numbers look the same either way.
    const isSure = code || /^-?\d+$/.test(text)
    const number = isExpected && isSure ? readNumber(text, code, column) : undefined
    const isLike = number !== undefined || (isExpected ? HAS_FIGURE : IS_AMOUNT).test(text)
    return isLike ? { number } : undefined
  }
}
