/** Tables as texts, with whatever sign stands between their columns. */

/** Answers the rows as lists of texts. */
export function parseCsv(text, separator = guessSeparator(text)) {
  const rows = []
  let row = []
  let place = text.startsWith('\uFEFF') ? 1 : 0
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

/** The one that stands equally often in most of the first lines; above them there may be a title. */
export function guessSeparator(text) {
  const lines = text
    .slice(0, 20_000)
    .replace(/"[^"]*"/g, '')
    .split(/\r?\n|\r/)
    .filter(Boolean)
    .slice(0, 20)
  const score = (sign) => {
    const counts = lines.map((line) => line.split(sign).length - 1).filter(Boolean)
    const alike = counts.map(
      (count) => counts.filter((other) => other === count).length * 100 + Math.min(99, count),
    )
    return Math.max(0, ...alike)
  }
  return [',', ';', '\t', '|'].toSorted((one, other) => score(other) - score(one))[0]
}

export const writeCsv = (rows) =>
  rows
    .map((row) => row.map((cell) => quote(String(cell ?? ''))).join(','))
    .join('\r\n')
    .concat('\r\n')

const quote = (text) => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

const WITH_COMMA = /^[-+]?(?:\d{1,3}(?:\.\d{3})+,\d+|\d+,(?:\d{1,2}|\d{4,})|0,\d+)$/
const WITH_POINT = /^[-+]?(?:\d{1,3}(?:,\d{3})+\.\d+|\d*\.(?:\d{1,2}|\d{4,})|0\.\d+)$/
/** "2.000" is two thousand in one half of the world and two in the other. */
const IN_DOUBT = /^[-+]?[1-9]\d{0,2}\.\d{3}$/

/**
 * Reads the numbers of a table as it writes them: "1.250,00" says what "2.000" means, beside it or in another column. Where
 * nothing says it, a text stays one.
 */
export function createNumberReader(rows, separator) {
  const signs = []
  for (const row of rows) {
    for (const [column, text] of row.entries()) {
      const plain = text.trim()
      if (WITH_COMMA.test(plain)) signs[column] = ','
      else if (WITH_POINT.test(plain)) signs[column] ??= '.'
    }
  }
  const known = new Set(signs.filter(Boolean))
  // Where a comma stands in numbers, it cannot part the columns.
  const others = known.size === 1 ? [...known][0] : separator === ';' ? ',' : undefined
  return (text, column) => {
    const sign = signs[column] ?? others
    if (sign === ',') return readNumber(text.replace(/[.,]/g, (each) => (each === '.' ? ',' : '.')))
    return sign === undefined && IN_DOUBT.test(text.trim()) ? undefined : readNumber(text)
  }
}

/** Whether somebody has to say what a text means. */
export const isInDoubt = (text) => IN_DOUBT.test(text)

/** A number as people write it in tables, or undefined. What has zeros in front is a code, not a number. */
export function readNumber(text) {
  const plain = text.trim()
  if (/^-?0\d/.test(plain) || plain.replace(/\D/g, '').length > 15) return undefined
  if (/^[-+]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[-+]?\d+)?$/i.test(plain)) return Number(plain)
  if (/^[-+]?\d{1,3}(?:,\d{3})+(?:\.\d+)?$/.test(plain)) return Number(plain.replaceAll(',', ''))
  return undefined
}
