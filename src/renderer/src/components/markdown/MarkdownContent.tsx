import { memo, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import Markdown, { type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { Button } from '../ui/Button.tsx'
import { elements } from './elements.tsx'
import { FencedCode } from './FencedCode.tsx'
import { finishMarkup } from './finish-markup.ts'
import './markdown.css'
import { PlainOnFailure } from './PlainOnFailure.tsx'
import { type AnswerBlock, createBlockSplitter, type SplitAnswer } from './split-blocks.ts'

/** Some 30,000 words. What is longer is a fault or a flood, and would take the page's memory. */
const LONGEST_SHOWN = 200_000
const FOOTNOTE = /^ {0,3}\[\^[^\]]+\]:/m
/** Footnotes are numbered through the whole text, which is then parsed as one. */
const LONGEST_WITH_FOOTNOTES = 30_000

export interface MarkdownContentProps {
  text: string
  /** Set while the text still grows: the code at its end is coloured once it is finished. */
  skipHighlight?: boolean
  /** Draws all of it: whoever shows the text has seen to its length. */
  isWhole?: boolean | undefined
}

/** Text that a model wrote, as GitHub writes it. It can only be read: nothing in it runs, loads or navigates. */
export function MarkdownContent({ text, skipHighlight = false, isWhole = false }: MarkdownContentProps) {
  const { t } = useTranslation('chat')
  const [limit, setLimit] = useState(isWhole ? Number.POSITIVE_INFINITY : LONGEST_SHOWN)
  const [split] = useState(createBlockSplitter)
  const shown = text.length > limit ? text.slice(0, text.lastIndexOf('\n', limit) + 1 || limit) : text
  const { parts, definitions } = useMemo(() => {
    const isWhole = !skipHighlight && shown.length < LONGEST_WITH_FOOTNOTES && FOOTNOTE.test(shown)
    if (isWhole) return { parts: [[{ kind: 'markdown' as const, text: shown }]], definitions: '' }
    return skipHighlight ? finishEnd(split(shown)) : split(`${shown}\n`)
  }, [split, shown, skipHighlight])

  return (
    <div className="prose">
      {parts.map((blocks, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
        <Part key={index} blocks={blocks} definitions={definitions} />
      ))}
      {shown.length < text.length && (
        <Button className="my-3" onClick={() => setLimit(limit + LONGEST_SHOWN)}>
          {t('answer.showRest', { count: (text.length - shown.length).toLocaleString() })}
        </Button>
      )}
    </div>
  )
}

function finishEnd({ parts, definitions }: SplitAnswer): SplitAnswer {
  const last = parts.at(-1)
  const block = last?.at(-1)
  if (!last || block?.kind !== 'markdown') return { parts, definitions }
  const finished = { ...block, text: finishMarkup(block.text) }
  return { parts: [...parts.slice(0, -1), [...last.slice(0, -1), finished]], definitions }
}

const Part = memo(function Part({ blocks, definitions }: { blocks: AnswerBlock[]; definitions: string }) {
  return (
    <div className="prose-part">
      {blocks.map(({ kind, text, language, isContinued, isOpen }, index) =>
        kind === 'code' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          <Code key={index} text={text} language={language} isOpen={isOpen} />
        ) : (
          <MarkdownBlock
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            key={index}
            text={text + findDefinitions(text, definitions)}
            isContinued={isContinued}
          />
        ),
      )}
    </div>
  )
})

const Code = memo(FencedCode)

const MarkdownBlock = memo(function MarkdownBlock({
  text,
  isContinued,
}: Pick<AnswerBlock, 'text' | 'isContinued'>) {
  const { t } = useTranslation('chat')
  const footnoteLabel = t('answer.footnotes')
  // Nothing in an answer leads to another place of the page, so there is no way back either.
  const options = useMemo(() => ({ footnoteLabel, footnoteBackContent: '' }), [footnoteLabel])
  const content = TANGLED.test(text) ? (
    <p className="prose-plain">{text}</p>
  ) : (
    <PlainOnFailure text={text}>
      <Markdown
        remarkPlugins={PLUGINS}
        rehypePlugins={DIRECTED}
        remarkRehypeOptions={options}
        components={elements}
        urlTransform={keep}
      >
        {text}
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

/** Addresses that are named at another place than where this block uses them. */
function findDefinitions(text: string, definitions: string): string {
  if (!definitions || !text.includes(']')) return ''
  const used = definitions.split('\n').filter((line) => {
    const label = /^ {0,3}(\[[^\]]+\])/.exec(line)?.[1]
    return label && text.toLowerCase().includes(label.toLowerCase()) && !text.includes(line)
  })
  return used.length ? `\n\n${used.join('\n')}` : ''
}

/**
 * Quotes within quotes without end, or one line as long as a book: both take the parser minutes. Looked for at the start of
 * each line alone: from every character on, a long paragraph that grows would keep the page busy by itself.
 */
const TANGLED = /^(?:[ \t]*(?:>|[-*+][ \t])){30}|^[ \t]{200}|^[^\n]{10000}/m
