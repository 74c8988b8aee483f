import { memo } from 'react'
import Markdown, { type Options } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import { keepBackslashes } from './backslashes.ts'
import { withDefinitions } from './definitions.ts'
import { elements } from './elements.tsx'
import { readLinksAndBreaks } from './links-and-breaks.ts'
import { PlainOnFailure } from './PlainOnFailure.tsx'
import type { AnswerBlock } from './split-blocks.ts'

interface MarkdownBlockProps extends Pick<AnswerBlock, 'text' | 'isContinued'> {
  /** Addresses of links and numbers of notes that this text uses and another place defines, one a line. */
  definitions: string
}

/** A part of a text that is parsed by itself. */
export function MarkdownBlock({ text, isContinued, definitions }: MarkdownBlockProps) {
  return <Block text={text} isContinued={isContinued} parsed={withDefinitions(text, definitions)} />
}

type BlockProps = Pick<AnswerBlock, 'text' | 'isContinued'> & { parsed: string }

/** Drawn again only when its text has changed, or a definition that it uses. */
const Block = memo(function Block({ text, isContinued, parsed }: BlockProps) {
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
        {parsed}
      </Markdown>
    </PlainOnFailure>
  )
  return isContinued ? <div className="prose-continued">{content}</div> : content
})

/** Chinese has no spaces beside its marks: without `remarkCjkFriendly`, "**注意：**条款" shows as it was typed. */
const PLUGINS = [remarkGfm, remarkCjkFriendly, keepBackslashes, readLinksAndBreaks]
/** Arabic and Hebrew begin at the right: each paragraph, list and table goes by its own first letter. */
const DIRECTED: Options['rehypePlugins'] = [
  () => (tree) => {
    for (const node of tree.children) if (node.type === 'element') node.properties.dir = 'auto'
  },
]
/** `ExternalLink` and `AnswerPicture` decide what an address may do. */
const keep = (address: string) => address

/**
 * Shows the mark of a note with the number that `definitions` gives it. The notes themselves are drawn below the whole text,
 * except for one within a list or a quote, which stays there.
 */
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

/**
 * Texts that would take the parser minutes: quotes or lists within each other without end, or one line as long as a book.
 * The pattern looks at the start of each line only: from every character on, it would itself keep the page busy while a long
 * paragraph grows.
 */
const TANGLED = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){30}|^[ \t]{200}|^[^\n]{10000}/m
