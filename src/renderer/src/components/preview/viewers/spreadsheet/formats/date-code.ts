/** What a date format consists of: texts and the letters of the date; days of the week; gaps; signs for themselves. */
const PARTS =
  /("[^"]*"|\\.|\[[^\]]*\]|AM\/PM|A\/P|上午\/下午|(?<=s)\.0+|y+|m+|d+|h+|s+|e+|[;@])|(a{3,4})|[_*].|(.)/gis

/**
 * Puts a backslash before signs that stand for themselves. Many programs leave it out, and without it the package does not
 * show the sign.
 */
export const escapeDateCode = (code: string) =>
  code.replace(PARTS, (_, known?: string, weekday?: string, sign?: string) => {
    if (weekday) return 'd'.repeat(weekday.length)
    return known ?? (sign ? `\\${sign}` : '')
  })

/** What a date consists of, in its order: "mdy", or "ms" for minutes and seconds alone. */
export const lettersOf = (code: string) =>
  code
    .replace(/"[^"]*"|\\.|AM\/PM|A\/P|\[(?![hms]+\])[^\]]*\]|d{3,}|;.*/gi, '')
    .toLowerCase()
    .replace(/[^ymdhs]/g, '')
    .replace(/(.)\1+/g, '$1')

/** The short date of this machine's country. */
export const LOCAL_DATE = new Intl.DateTimeFormat([], {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  calendar: 'gregory',
  numberingSystem: 'latn',
})
  .formatToParts(new Date(2001, 1, 3))
  .map(({ type, value }) => {
    if (type === 'year') return 'yyyy'
    return type === 'month' || type === 'day' ? type.charAt(0).repeat(value.length) : value
  })
  .join('')
  .trim()
