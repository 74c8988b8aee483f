/**
 * A text may say at one place where a link leads ("[docs]: https://…") that stands at another. Each of its blocks is parsed
 * by itself, and so gets the definitions that it uses, one a line.
 */
import { fromMarkdown } from 'mdast-util-from-markdown'

type Node = ReturnType<typeof fromMarkdown> | ReturnType<typeof fromMarkdown>['children'][number]

/** Definitions are found by the parser, since much that looks like one is a line of a dialogue or a list of sources. */
export function readDefinitions(text: string): string {
  if (!text.includes(']:')) return ''
  const found: string[] = []
  const visit = (node: Node) => {
    const { start, end } = node.position ?? {}
    if (node.type === 'definition' && !node.identifier.startsWith('^')) {
      // A definition may go over several lines, in a quote too.
      found.push(`${text.slice(start?.offset, end?.offset).replace(/\s*\n[\s>]*/g, ' ')}\n`)
    } else if ('children' in node) node.children.forEach(visit)
  }
  visit(fromMarkdown(text))
  return found.join('')
}

/**
 * Adds the definitions that a block uses. Those of links come before its text: when a name is defined twice the first one
 * counts, also before one of the block's own.
 */
export function withDefinitions(text: string, definitions: string): string {
  if (!definitions || !text.includes(']')) return text
  const searched = fold(text)
  const used = definitions.split('\n').filter((line) => {
    const label = /^\[(?:[^\]\\]|\\.)+\]/.exec(line)?.[0]
    return label && searched.includes(fold(label))
  })
  // Notes come behind the text, since a note would take indented code behind it for its own.
  const [notes = [], links = []] = [true, false].map((isNote) =>
    used.filter((line) => line.startsWith('[^') === isNote),
  )
  return [links.join('\n'), text, notes.join('\n')].filter(Boolean).join('\n\n')
}

/** Labels in the form in which the parser compares them. */
const fold = (text: string) => text.replace(/\s+/g, ' ').toLowerCase().toUpperCase()
