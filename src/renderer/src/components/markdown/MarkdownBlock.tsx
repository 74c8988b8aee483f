import { memo } from 'react'
import Markdown, { type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { elements } from './elements.tsx'
import { PlainOnFailure } from './PlainOnFailure.tsx'
import type { AnswerBlock } from './split-blocks.ts'

interface MarkdownBlockProps extends Pick<AnswerBlock, 'text' | 'isContinued'> {
  /** Addresses and numbers of notes that the text uses and names at another place, one a line. */
  definitions: string
}

/** A part of a text that is parsed by itself. */
export function MarkdownBlock({ text, isContinued, definitions }: MarkdownBlockProps) {
  return <Block text={text} isContinued={isContinued} definitions={findUsed(text, definitions)} />
}

/** Drawn again only when it has changed, or something that it uses. */
const Block = memo(function Block({ text, isContinued, definitions }: MarkdownBlockProps) {
  const content = TANGLED.test(text) ? (
    <p className="prose-plain">{text}</p>
  ) : (
    <PlainOnFailure text={text}>
      <Markdown
        remarkPlugins={PLUGINS}
        rehypePlugins={DIRECTED}
        remarkRehypeOptions={NOTES}
        components={elements}
        urlTransform={keep}
      >
        {definitions ? `${text}\n\n${definitions}` : text}
      </Markdown>
    </PlainOnFailure>
  )
  return isContinued ? <div className="prose-continued">{content}</div> : content
})

const PLUGINS = [remarkGfm]
/** Arabic and Hebrew begin at the right: each paragraph, list and table goes by its own first letter. */
const DIRECTED: Options['rehypePlugins'] = [
  () => (tree) => {
    for (const node of tree.children) if (node.type === 'element') node.properties.dir = 'auto'
  },
]
/** `ExternalLink` and `AnswerPicture` decide what an address may do. */
const keep = (address: string) => address

/** Of a note that stands elsewhere the block knows the number alone. One within a list or a quote stays there. */
const NOTES: Options['remarkRehypeOptions'] = {
  handlers: {
    footnoteReference(state, { identifier, label }) {
      const [first] = state.footnoteById.get(identifier.toUpperCase())?.children ?? []
      const [text] = first?.type === 'paragraph' ? first.children : []
      const value = text?.type === 'text' && /^\d+$/.test(text.value) ? text.value : (label ?? identifier)
      return { type: 'element', tagName: 'sup', properties: {}, children: [{ type: 'text', value }] }
    },
    footnoteDefinition: (state, node, parent) => (parent?.type === 'root' ? undefined : state.all(node)),
  },
}

function findUsed(text: string, definitions: string): string {
  if (!definitions || !text.includes(']')) return ''
  const searched = text.toLowerCase()
  return definitions
    .split('\n')
    .filter((line) => {
      const label = /^ {0,3}(\[[^\]]+\])/.exec(line)?.[1]
      return label && searched.includes(label.toLowerCase()) && !text.includes(line)
    })
    .join('\n')
}

/**
 * Quotes within quotes without end, or one line as long as a book: both take the parser minutes. Looked for at the start of
 * each line alone: from every character on, a long paragraph that grows would keep the page busy by itself.
 */
const TANGLED = /^(?:[ \t]*(?:>|[-*+][ \t])){30}|^[ \t]{200}|^[^\n]{10000}/m
