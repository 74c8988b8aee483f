/**
 * A text may say at one place where a link leads ("[docs]: https://…") that stands at another. Its blocks are parsed each
 * by itself, so that each gets those that it uses, one a line.
 */
import { fromMarkdown } from 'mdast-util-from-markdown'

type Node = ReturnType<typeof fromMarkdown> | ReturnType<typeof fromMarkdown>['children'][number]

/** Asked of the parser: much that looks so is a line of a dialogue or a list of sources. */
export function readDefinitions(text: string): string {
  if (!text.includes(']:')) return ''
  const found: string[] = []
  const visit = (node: Node) => {
    const { start, end } = node.position ?? {}
    if (node.type === 'definition' && !node.identifier.startsWith('^')) {
      // Over several lines, in a quote too.
      found.push(`${text.slice(start?.offset, end?.offset).replace(/\s*\n[\s>]*/g, ' ')}\n`)
    } else if ('children' in node) node.children.forEach(visit)
  }
  visit(fromMarkdown(text))
  return found.join('')
}

/** Of two for the same name the first one holds, also before one of the block's own. */
export function withDefinitions(text: string, definitions: string): string {
  if (!definitions || !text.includes(']')) return text
  const searched = fold(text)
  const used = definitions.split('\n').filter((line) => {
    const label = /^\[(?:[^\]\\]|\\.)+\]/.exec(line)?.[0]
    return label && searched.includes(fold(label))
  })
  // The number of a note would take indented code behind it for its own.
  const [notes = [], links = []] = [true, false].map((isNote) =>
    used.filter((line) => line.startsWith('[^') === isNote),
  )
  return [links.join('\n'), text, notes.join('\n')].filter(Boolean).join('\n\n')
}

/** As the parser compares them. */
const fold = (text: string) => text.replace(/\s+/g, ' ').toLowerCase().toUpperCase()
