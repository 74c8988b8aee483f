/** Tables as texts, with whatever sign stands between their columns. */

/** Some programs name the separator in a line above the first row: "sep=;". Answers it with the place behind that line. */
export function findDeclared(text) {
  const [line, separator] = /^\uFEFF?sep=(.)(?:\r\n|\r|\n|$)/i.exec(text) ?? []
  return separator && { separator, begin: line.length }
}

/** Answers the rows as lists of texts. */
export function parseCsv(text, separator = guessSeparator(text)) {
  const rows = []
  let row = []
  let place = findDeclared(text)?.begin ?? (text.startsWith('\uFEFF') ? 1 : 0)
  const isEnd = (sign) => sign === undefined || sign === '\n' || sign === '\r'
  while (place < text.length) {
    let cell = ''
    if (text[place] === '"') {
      place += 1
      for (;;) {
        const quote = text.indexOf('"', place)
        if (quote < 0) {
          cell += text.slice(place)
          place = text.length
          break
        }
        cell += text.slice(place, quote)
        place = quote + 1
        if (text[place] !== '"') break
        cell += '"'
        place += 1
      }
    }
    const start = place
    while (!isEnd(text[place]) && text[place] !== separator) place += 1
    row.push(cell + text.slice(start, place))
    if (text[place] === separator) {
      place += 1
      if (place < text.length && !isEnd(text[place])) continue
      if (isEnd(text[place])) row.push('')
    }
    if (text[place] === '\r' && text[place + 1] === '\n') place += 1
    place += 1
    rows.push(row)
    row = []
  }
  return rows
}

/**
 * Takes the sign that stands equally often in most of the first lines; not in all, since there may be a title above the
 * table. The comma comes last, since it may be in the numbers: "1,5;2,5".
 */
export function guessSeparator(text) {
  const declared = findDeclared(text)
  if (declared) return declared.separator
  const lines = text
    .slice(0, 20_000)
    .replace(/"[^"]*"/g, '')
    .split(/\r?\n|\r/)
    .filter(Boolean)
    .slice(0, 20)
  const countAlike = (sign) => {
    const counts = lines.map((line) => line.split(sign).length - 1).filter(Boolean)
    return Math.max(0, ...counts.map((count) => counts.filter((other) => other === count).length))
  }
  const [most] = [';', '\t', '|', ','].toSorted((one, other) => countAlike(other) - countAlike(one))
  return countAlike(most) ? most : ','
}

export const writeCsv = (rows) =>
  rows
    .map((row) => row.map((cell) => quote(String(cell ?? ''))).join(','))
    .join('\r\n')
    .concat('\r\n')

const quote = (text) => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

/** "2.000" is two thousand in one half of the world and two in the other; so is "2,000". */
export const isInDoubt = (text) => /^[-+]?[1-9]\d{0,2}[.,]\d{3}$/.test(text)

const readWithComma = (text) => readNumber(text.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.')))

/** Whether there are more points or more commas; undefined for as many of both. */
function findMost(signs) {
  const [points, commas] = ['.', ','].map((sign) => signs.filter((each) => each === sign).length)
  return points === commas ? undefined : points > commas ? '.' : ','
}

/** Takes the unit and the gaps out of an amount: "1 250,00 €" and "(EUR 1250,00)" become "1250,00". */
const withoutUnit = (text) =>
  text
    .trim()
    .replace(/^[^\d\s.,+-]+\s*(?=[-+\d.,])|(?<=\d)\s*[^\d\s.,]+$/g, '')
    .replace(/(?<=\d)[\s'’](?=\d{3})/g, '')

/** The sign that stands before the decimals of a figure, if the figure shows it: "1.5" does, "1.500" does not. */
function findDecimal(figure) {
  if (isInDoubt(figure)) return undefined
  return readNumber(figure) !== undefined ? '.' : readWithComma(figure) !== undefined ? ',' : undefined
}

/**
 * Texts such as the choices "1,2,3" and the address 10.0.0.1. Beside them "1,2" and 10.100.100.100 are no numbers either, so
 * that their column tells nothing about decimals.
 */
const isNoFigure = (text) =>
  /^\d+(?:(?:,\d+){2,}|(?:\.\d+){3})$/.test(text) &&
  readNumber(text) === undefined &&
  readWithComma(text) === undefined

/**
 * Answers a function that tells the sign before the decimals in a column: what the column's own figures say, or else those
 * of the other columns. In files with "," between the columns, most of these decide. In others one column with a decimal
 * comma is enough, since points stand in versions, times and places as well; for the same reason, points say nothing of
 * "1.250 €" there. Where no column tells it, "1,250" is a thousand, except in files with ";", which are made where a comma
 * stands before decimals.
 */
export function findDecimals(rows, separator) {
  const columns = []
  for (const row of rows) {
    for (const [column, text] of row.entries()) {
      columns[column] ??= []
      if (/[.,]\d/.test(text)) columns[column].push(withoutUnit(text))
    }
  }
  const own = columns.map((texts) => (texts.some(isNoFigure) ? 'none' : findMost(texts.map(findDecimal))))
  const others = separator === ',' ? findMost(own) : own.find((decimal) => decimal === ',')
  const ofPoints = separator === ',' || own.includes('.') ? '.' : undefined
  const hasPoint = columns.map((texts) => separator === ';' || texts.some((text) => text.includes('.')))
  return (column, hasUnit) =>
    own[column] ?? others ?? (hasPoint[column] ? (hasUnit ? undefined : ofPoints) : '.')
}

/** "249,00 €" is a figure that is shown with its unit. */
export const readUnit = (text) =>
  /^(?<before>[€$£¥￥]?)\s*(?<figure>[-+]?\d[\d.,]*)\s*(?<after>[%€$£¥元]?)$/.exec(text.trim())?.groups ?? {
    figure: text,
  }

/** Reads a figure. Undefined for a text such as "2.000" if nobody knows whether its sign stands before decimals. */
export function readFigure(text, decimal) {
  if (!decimal && isInDoubt(text.trim())) return undefined
  return decimal === ',' ? readWithComma(text) : readNumber(text)
}

/** A number as people write it in tables, or undefined. What has zeros in front, or more than 15 digits before a point, is a code. */
export function readNumber(text) {
  const plain = text.trim()
  if (/^-?0\d/.test(plain) || plain.replace(/\..*|\D/g, '').length > 15) return undefined
  if (/^[-+]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[-+]?\d+)?$/i.test(plain)) return Number(plain)
  if (/^[-+]?[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/.test(plain)) return Number(plain.replaceAll(',', ''))
  return undefined
}
