/**
 * What a translation keeps whatever its language: headings, rows of tables and blocks of code, as Markdown marks them. Models
 * leave whole chapters out and say that they are done.
 */
import type { TranslationGap } from '../../stores/translate/outcome.ts'

type Marked = Record<TranslationGap['what'], string[]>

/**
 * Finds the headings, rows and blocks of code, within code as well, since some models put the whole translation into a
 * block.
 */
function findMarked(text: string): Marked {
  const found: Marked = { headings: [], rows: [], codeBlocks: [] }
  let isCode = false
  let marksBefore: string | undefined
  for (const line of text.split('\n')) {
    if (!line.trim()) continue
    const marks = line.match(/^#{1,6}(?=\s+\S)/)?.[0]
    if (/^\s*```/.test(line)) {
      isCode = !isCode
      if (isCode) found.codeBlocks.push(line)
    } else if (marks) {
      // Headings of one level that follow each other directly count as one: they may be the lines of a comment, which are
      // broken anew in another language.
      if (marks !== marksBefore) found.headings.push(line.slice(marks.length).trim())
    } else if (/^\s*\|/.test(line)) found.rows.push(line)
    marksBefore = marks
  }
  return found
}

export function findGap(translation: string, source: string): TranslationGap | undefined {
  const [wanted, there] = [findMarked(source), findMarked(translation)]
  for (const what of ['headings', 'rows', 'codeBlocks'] as const) {
    const count = wanted[what].length
    const missing = count - there[what].length
    if (missing > 0)
      return { what, missing, count, ...(what === 'headings' && nameFirst(wanted, there, missing)) }
  }
  return undefined
}

/**
 * Finds the first missing heading by its number, which is the same in all languages. It is only sure when the numbers tell
 * every heading that is missing.
 */
function nameFirst(wanted: Marked, there: Marked, missing: number): { first?: string } {
  const numberOf = (heading: string) => heading.match(/\d+/g)?.join('.')
  const numbers = new Set(there.headings.map(numberOf))
  const lost = wanted.headings.filter((heading) => !numbers.has(numberOf(heading)))
  return lost.length === missing && lost[0] ? { first: lost[0] } : {}
}
