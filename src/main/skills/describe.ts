/** What a `SKILL.md` says of itself in its head: lines of `key: value` between two lines of dashes. */

const HEAD = /^\uFEFF?---[^\S\n]*\n([\s\S]*?)^---/m
const LONGEST_DESCRIPTION = 200
const LONGEST_FIRST_LINE = 120

export function describeSkill(text: string, fallback: string): string {
  const described = readDescription(findHead(text))
  if (described) return shorten(described, LONGEST_DESCRIPTION)
  return shorten(findFirstLine(text) ?? fallback, LONGEST_FIRST_LINE)
}

export const withoutHead = (text: string): string => {
  const head = text.match(HEAD)
  return (head?.index === 0 ? text.slice(head[0].length) : text).trimStart()
}

function findHead(text: string): string {
  const head = text.match(HEAD)
  return head?.index === 0 ? (head[1] ?? '') : ''
}

/**
 * The description may go on in the lines below its key, which are then indented. Behind the key stands ">-", "|", its
 * beginning or nothing at all.
 */
function readDescription(head: string): string {
  const lines = head.split(/\r?\n/)
  const start = lines.findIndex((line) => line.startsWith('description:'))
  if (start < 0) return ''
  const first = (lines[start] ?? '').slice('description:'.length).trim()
  const next = lines.slice(start + 1)
  const end = next.findIndex((line) => line.trim() !== '' && !/^\s/.test(line))
  const below = next.slice(0, end < 0 ? undefined : end)
  const isBlock = /^[>|][-+\d]*(?:\s+#.*)?$/.test(first)
  let value = [isBlock ? '' : first, ...below].map((line) => line.trim()).join(' ')
  // People also write the description below its key without an indent.
  if (!value.trim() && end >= 0 && !/^[\w-]+:/.test(next[end] ?? '')) value = next[end] ?? ''
  return value.replace(/\s+/g, ' ').trim().replace(/^["']/, '').replace(/["']$/, '').trim()
}

function findFirstLine(text: string): string | undefined {
  let isInHead = false
  for (const line of text.split('\n').map((line) => line.trim())) {
    if (line === '---') isInHead = !isInHead
    else if (!isInHead && line && !line.startsWith('#')) return line
  }
  return undefined
}

const shorten = (text: string, most: number) => (text.length > most ? `${text.slice(0, most)}...` : text)
