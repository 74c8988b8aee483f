/** Corrects links and line breaks where the parser keeps to the letter of Markdown, and a reader would not. */
import type { fromMarkdown } from 'mdast-util-from-markdown'

type Node = ReturnType<typeof fromMarkdown>['children'][number]
type Link = Extract<Node, { type: 'link' }>

/** A plugin for `remarkPlugins`. */
export const readLinksAndBreaks = () => read

function read(parent: { children: Node[] }): void {
  parent.children = parent.children.flatMap((node): Node[] => {
    // `<br>` is the only way to a second line in the cell of a table.
    if (node.type === 'html' && /^<br\s*\/?>$/i.test(node.value)) return [{ type: 'break' }]
    if (node.type === 'link') return endAtMark(node)
    if ('children' in node) read(node as { children: Node[] })
    return [node]
  })
}

/** Chinese has no space behind a bare address, which would go on to the end of the sentence. */
function endAtMark(link: Link): Node[] {
  const [text] = link.children
  if (text?.type !== 'text' || !link.url.endsWith(text.value) || !isBare(link, text.value)) return [link]
  const [address = '', ...rest] = text.value.split(/(?=[、。，；：！？（）《》「」『』【】“”])/)
  if (!rest.length) return [link]
  const before = link.url.slice(0, -text.value.length)
  return [
    { ...link, url: before + address, children: [{ type: 'text', value: address }] },
    // The text behind the address, which the parser took for a part of it, may hold further addresses.
    ...rest
      .join('')
      .split(/(https?:\/\/[^、。，；：！？（）《》「」『』【】“”]+)/)
      .map((value, index): Node => {
        const piece = { type: 'text' as const, value }
        return index % 2 ? { type: 'link', url: value, children: [piece] } : piece
      }),
  ]
}

/** Whether a link is a bare address in the text: with brackets, it would be longer in the source than its text. */
const isBare = ({ position }: Link, text: string) =>
  !position || (position.end.offset ?? 0) - (position.start.offset ?? 0) === text.length
