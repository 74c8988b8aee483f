/** The part of a found text in which the words stand, without the signs of its Markdown. */
export function excerpt(markdown: string, asked: string): { before: string; match: string; after: string } {
  const text = toPlainText(markdown)
  const at = text.toLowerCase().indexOf(asked.toLowerCase())
  if (at < 0) return { before: text, match: '', after: '' }
  const start = at > 50 ? at - 20 : 0
  return {
    before: (start ? '…' : '') + text.slice(start, at),
    match: text.slice(at, at + asked.length),
    after: text.slice(at + asked.length),
  }
}

function toPlainText(markdown: string): string {
  // A found table row comes with the head of its table, which is left out.
  const line = markdown.startsWith('|') ? (markdown.trim().split('\n').at(-1) ?? '') : markdown
  return line
    .replace(/^```.*\n/, '')
    .replace(/<\/?[A-Z][^>]*>/g, '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\*\*|`|\\(?=\W)/g, '')
    .replace(/^\|\s*|\s*\|$/g, '')
    .replace(/\s*\|\s*/g, ' · ')
}
