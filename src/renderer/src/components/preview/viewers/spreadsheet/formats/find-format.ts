import { createCellFormat } from './cell-format.ts'

/** A number with the built-in format that it is to be shown in. */
export interface FormattedValue {
  value: number
  format: number
}

const DATE = String.raw`(?:\d{4}([-/.])\d{1,2}\1\d{1,2}|\d{1,2}([-/.])\d{1,2}\2\d{4}|\d{4}年\d{1,2}月\d{1,2}日)`
const TIME = String.raw`\d{1,2}:\d{2}`

/** "3/4" may be a date, a score or a part number: only what can mean nothing else is taken for more than a text. */
const FORMATS = [
  [/^-?\d+\s*%$/, 9],
  [/^-?\d+[.,]\d+\s*%$/, 10],
  [new RegExp(`^${DATE}$`), 14],
  [new RegExp(`^${DATE}[ T]+${TIME}(?::\\d{2})?$`), 22],
  [new RegExp(`^${TIME}$`), 20],
  [new RegExp(`^${TIME}:\\d{2}$`), 21],
] as const

/** Reads what is typed into a cell without a format. Undefined unless it is clearly a date, a time or a percentage. */
export function findFormat(typed: string, isFrom1904: boolean): FormattedValue | undefined {
  const [, format] = FORMATS.find(([pattern]) => pattern.test(typed.trim())) ?? []
  const value = format && createCellFormat(format, isFrom1904).read(typed)
  return typeof value === 'number' && format ? { value, format } : undefined
}
