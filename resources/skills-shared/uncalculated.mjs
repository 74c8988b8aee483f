/**
 * Sheets whose formulas nobody has calculated yet. Libraries that only write workbooks leave out their results, or store 0 in
 * place of each.
 */

/** The cell of a formula: its attributes, and its result. */
const FORMULA =
  /<(?:\w+:)?c(?=\s)([^>]*)>\s*<(?:\w+:)?f(?=[\s/>])[^>]*?(?:\/>|>[^<]*<\/(?:\w+:)?f>)\s*(<(?:\w+:)?v(?=[\s/>])[^>]*?(?:\/>|>([^<]*)<))?/g

/** `book` is the part of the workbook itself. The answer is a function that gets the part of a sheet. */
export function createUncalculatedTest(book) {
  const settings = /<(?:\w+:)?calcPr\s[^>]*>/.exec(book)?.[0] ?? ''
  // Programs that calculate store another number, and whoever calculates a workbook here takes it out.
  const storesZeros =
    /\sfullCalcOnLoad=["'](?:1|true)/.test(settings) && /\scalcId=["'](?:124519|0)["']/.test(settings)
  const isResult = (cell, text) => {
    const type = /\st=["'](\w+)/.exec(cell)?.[1] ?? 'n'
    if (type !== 'n') return type === 'str' || text !== ''
    return text !== '' && text !== '0.0' && !(storesZeros && text === '0')
  }
  return (sheet) => {
    let hasFormulas = false
    for (const [, cell, result, text = ''] of sheet.matchAll(FORMULA)) {
      if (result && isResult(cell, text)) return false
      hasFormulas = true
    }
    return hasFormulas
  }
}
