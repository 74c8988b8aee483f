/*
 * Checks a cell's format in both directions. The first table goes from a number to the text in the
 * cell and the text in its editor, and back from the editor to the number; the second goes from
 * typed text to a number, or to the same text where it doesn't fit.
 */
import { describe, expect, test } from 'vitest'
import { createCellFormat } from './cell-format.ts'

/** 5 March 2024 */
const DAY = 45356
/**
 * As a part of a day: 14:30 is about 0.604. More than 24 hours give more than 1, as the format 46
 * needs.
 */
const time = (hours: number, minutes = 0, seconds = 0) => (hours * 3600 + minutes * 60 + seconds) / 86400
const MOMENT = DAY + time(14, 30, 15)
/**
 * Months count from 0, so 2 is March. Format 14 follows the machine's country, so the expected
 * text has to be made here.
 */
const local = new Date(2024, 2, 5).toLocaleDateString()

describe('a cell is shown in its format, and its editor leaves nothing out', () => {
  // Each row has the format, as a built-in number or a code, then the value, the cell's text and
  // the editor's text. The last two differ where the format hides something: "5-Mar" lacks the
  // year, so the editor gives 2024-03-05.
  test.each([
    [0, 0.1 + 0.2, '0.3', '0.3'],
    [0, 2024123112345678, '2024123112345678', '2024123112345678'],
    [4, 1234.567, '1,234.57', '1234.567'],
    [4, 2521.165, '2,521.17', '2521.165'],
    ['0.0%', 0.0045, '0.5%', '0.45%'],
    [';;;', 5.5, '5.5', '5.5'],
    [9, 0.1234, '12%', '12.34%'],
    [10, 0.07, '7.00%', '7%'],
    [14, DAY, local, local],
    [14, MOMENT, local, '2024-03-05 14:30:15'],
    [15, DAY, '5-Mar-24', '5-Mar-24'],
    [16, DAY, '5-Mar', '2024-03-05'],
    [17, DAY, 'Mar-24', '2024-03-05'],
    [18, time(14, 30), '2:30 PM', '2:30 PM'],
    [19, time(0, 0, 1), '12:00:01 AM', '12:00:01 AM'],
    [20, time(14, 30, 15), '14:30', '14:30:15'],
    [21, time(14, 30, 15), '14:30:15', '14:30:15'],
    [22, DAY + time(14, 30), `${local} 14:30`, `${local} 14:30`],
    [31, DAY, '2024年3月5日', '2024年3月5日'],
    [45, time(0, 30, 15), '30:15', '30:15'],
    [46, time(30, 15), '30:15:00', '30:15:00'],
    [47, time(0, 30, 15.5), '30:15.5', '30:15.5'],
    ['dd.mm.yyyy', DAY, '05.03.2024', '05.03.2024'],
    ['yyyy"年"m"月"d"日" aaaa;@', DAY, '2024年3月5日 Tuesday', '2024年3月5日 Tuesday'],
    ['[$-409]mmmm\\ d\\,\\ yyyy;@', DAY, 'March 5, 2024', 'March 5, 2024'],
    ['yyyy-mm-ddThh:mm:ssZ', MOMENT, '2024-03-05T14:30:15Z', '2024-03-05 14:30:15'],
    ['_("$"* #,##0.00_);_("$"* \\(#,##0.00\\)', -1234.5, '$(1,234.50)', '-1234.5'],
    // Formats that hide the number, that don't fit it, and that are too long.
    [';;;', 5, '5', '5'],
    [14, -5, '-5', '-5'],
    [`0${'.0'.repeat(1000)}`, 5, '5', '5'],
  ])('%s: %d', (code, value, shown, entry) => {
    const format = createCellFormat(code)
    expect([format.show(value), format.write(value)]).toEqual([shown, entry])
    // Opening the editor and confirming must not change the value. Parts of a day are rarely exact
    // in binary, hence the tolerance, which is still far below one second.
    expect(format.read(entry)).toBeCloseTo(value, 10)
  })
})

describe('what is typed is taken as it is meant', () => {
  // A date typed without a year gets the current one. `Z` keeps the local time zone out, and
  // 25,569 is the day number of 1 January 1970, where `Date.parse` begins.
  const thisYear = (date: string) => Date.parse(`${new Date().getFullYear()}-${date}Z`) / 86_400_000 + 25_569
  // The format settles what is ambiguous: "4/3/2024" is 3 April (45385) under m/d and 4 March
  // (45355) under d/m. "13/3/24" can only have the day first, and so it is read even under m/d.
  // Under a percentage "7" means 0.07, while "0.5" stays 0.5.
  test.each([
    ['m/d/yyyy', '4/3/2024', 45385],
    ['d/m/yyyy', '4/3/2024', 45355],
    ['m/d/yyyy', '13/3/24', 45364],
    ['m/d/yyyy', '4.3.2024', 45355],
    ['m/d/yyyy', '2024-03-04', 45355],
    ['d/m/yyyy', '2024/3/4 14:30', 45355 + time(14, 30)],
    ['d/m/yyyy', '2024年3月4日 下午2时30分', 45355 + time(14, 30)],
    ['m/d/yyyy', 'Mon, 4th March 2024', 45355],
    ['m/d/yyyy', 'Mar 4, 2024, 2 pm', 45355 + time(14)],
    ['m/d/yyyy', '4/3', thisYear('04-03')],
    ['mmm yyyy', 'May 2024', 45413],
    ['mmm yyyy', '5/24', 45413],
    ['yyyy', '2024', 45292],
    ['m/d/yyyy', '1/1/1900', 1],
    ['h:mm', '12:15 am', time(0, 15)],
    ['h:mm', '8', 8],
    ['[h]:mm', '1.5', 1.5],
    ['mm:ss', '5:30', time(0, 5, 30)],
    ['0%', '7', 0.07],
    ['0%', '0.5', 0.5],
    ['0%', '12,5 %', 0.125],
    ['#,##0.00', '$1,234.5', 1234.5],
    ['#,##0.00', '3,50', 3.5],
    // None of these is a date or a number.
    ['m/d/yyyy', '2/30/2024', '2/30/2024'],
    ['m/d/yyyy', 'mañana', 'mañana'],
    ['h:mm', '10:75', '10:75'],
    ['0%', 'none', 'none'],
    ['General', '007', '007'],
    ['General', '3/4', '3/4'],
    ['@', '7', '7'],
  ])('%s: "%s"', (code, typed, value) => expect(createCellFormat(code).read(typed)).toBe(value))
})
