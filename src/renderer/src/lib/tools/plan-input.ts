/** What models give for a plan, in the form in which it is kept. */

const LONGEST_TITLE = 80

/** Given as a list, or as a text with one point in each line. */
export function normalizeSummary(value: unknown): string[] {
  const items = Array.isArray(value)
    ? value.map(String)
    : typeof value === 'string'
      ? value.split('\n').map((line) => line.replace(/^\s*[-*]\s+/, ''))
      : []
  return items.map((item) => item.trim()).filter(Boolean)
}

/** The first line of the plan, without what makes it a heading. */
export function inferTitleFromContent(content: string): string {
  const firstLine = content.split('\n').find((line) => line.trim()) ?? ''
  const title = firstLine
    .trim()
    .replace(/^#+\s*/, '')
    .replace(/^plan:\s*/i, '')
  return title.trim().slice(0, LONGEST_TITLE) || 'Plan'
}
