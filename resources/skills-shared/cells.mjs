/** Places and dates as spreadsheets count them. */

/** "AB" is 28. */
export const toColumn = (letters) =>
  [...letters.toUpperCase()].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)

export function toLetters(column) {
  let text = ''
  for (let left = column; left > 0; left = Math.floor((left - 1) / 26)) {
    text = String.fromCharCode(65 + ((left - 1) % 26)) + text
  }
  return text
}

/** Reads "B2" and "$B$2"; undefined for any other text. */
export function parseCell(text) {
  const found = /^\$?([A-Z]{1,3})\$?(\d{1,7})$/i.exec(text?.trim() ?? '')
  return found ? { column: toColumn(found[1]), row: Number(found[2]) } : undefined
}

const DAY = 86_400_000
/** Day 0 of spreadsheets. They count a 29 February 1900 that never was, so that days fit from March 1900 on. */
const FIRST_DAY = Date.UTC(1899, 11, 30)

export const toDay = (date) => (date.getTime() - FIRST_DAY) / DAY

export const fromDay = (day) => new Date(Math.round((FIRST_DAY + day * DAY) / 1000) * 1000)

/** "2026-01-31", with a time where there is one. */
export function writeDate(day) {
  const text = fromDay(day).toISOString()
  if (day < 1 && day >= 0) return text.slice(11, 19)
  return Number.isInteger(day) ? text.slice(0, 10) : `${text.slice(0, 10)} ${text.slice(11, 19)}`
}

/** Writes a duration such as "40:30:00". Hours that are added up go beyond a day. */
export function writeDuration(day) {
  const seconds = Math.round(Math.abs(day) * 86_400)
  const parts = [seconds / 3600, (seconds / 60) % 60, seconds % 60]
  return (day < 0 ? '-' : '') + parts.map((part) => String(Math.floor(part)).padStart(2, '0')).join(':')
}

export function readDate(text) {
  const found = /^(\d{4})-(\d{2})-(\d{2})(?:[T ](\d{2}):(\d{2})(?::(\d{2}))?)?$/.exec(text)
  if (!found) return undefined
  const [year, month, day, hour = 0, minute = 0, second = 0] = found.slice(1).map((part) => Number(part ?? 0))
  const date = new Date(Date.UTC(year, month - 1, day, hour, minute, second))
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? toDay(date) : undefined
}

/** Reads a time such as "8:30" as a part of a day. */
export function readTime(text) {
  const [, hour, minute, second = 0] = /^(\d{1,2}):(\d{2})(?::(\d{2}))?$/.exec(text.trim()) ?? []
  return hour === undefined
    ? undefined
    : (Number(hour) * 3600 + Number(minute) * 60 + Number(second)) / 86_400
}

/** Signs that XML cannot hold stand in cells as _x0007_. */
export const decodeSigns = (text) =>
  text.replace(/_x([\da-f]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
