import { memo, startTransition, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { countToFill, heightOfText, sum, useUndrawn } from '../../hooks/use-undrawn.ts'
import { Button } from '../ui/Button.tsx'
import { KeptSelection } from '../ui/KeptSelection.tsx'
import { FencedCode } from './FencedCode.tsx'
import { Footnotes, numberNotes } from './Footnotes.tsx'
import { finishCode, finishMarkup } from './finish-markup.ts'
import { MarkdownBlock } from './MarkdownBlock.tsx'
import './markdown.css'
import { formatNumber } from '../../locales/combine.ts'
import { type AnswerBlock, createBlockSplitter, type SplitAnswer } from './split-blocks.ts'

/**
 * In letters, some 30,000 words. The rest of a longer text shows only when the user asks for it, since it would take the
 * page's memory.
 */
const LONGEST_SHOWN = 200_000

export interface MarkdownContentProps {
  text: string
  /** Set while the text still grows: the code at its end is coloured once it is finished. */
  skipHighlight?: boolean
  /**
   * Set for an answer in a conversation: `AnswerContent` has limited its length already, and its end is drawn first, since
   * that is what the user reads.
   */
  isAnswer?: boolean | undefined
}

/** Text that a model wrote, as GitHub writes it. It can only be read: nothing in it runs, loads or navigates. */
export function MarkdownContent({ text, skipHighlight = false, isAnswer = false }: MarkdownContentProps) {
  const { t } = useTranslation('chat')
  const [limit, setLimit] = useState(isAnswer ? Number.POSITIVE_INFINITY : LONGEST_SHOWN)
  const [split] = useState(createBlockSplitter)
  const shown = text.length > limit ? text.slice(0, text.lastIndexOf('\n', limit) + 1 || limit) : text
  const { parts, definitions, notes } = useMemo(() => {
    const answer = skipHighlight ? finishEnd(split(shown)) : split(`${shown}\n`)
    const { notes, numbers } = numberNotes(answer, skipHighlight)
    return { parts: answer.parts, definitions: answer.definitions + numbers, notes }
  }, [split, shown, skipHighlight])
  const undrawn = useUndrawn(() => parts.length - countFirst(parts, isAnswer), { step: 2 })
  const [start, end] = isAnswer ? [undrawn, parts.length] : [0, parts.length - undrawn]
  const room = (left: AnswerBlock[][]) =>
    left.length > 0 && <div aria-hidden style={{ height: sum(left.map(estimateHeight)) }} />

  return (
    <KeptSelection as="div" className="prose">
      {room(parts.slice(0, start))}
      {parts.slice(start, end).map((blocks, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
        <Part key={start + index} blocks={blocks} definitions={definitions} isLater={start + index > 0} />
      ))}
      {room(parts.slice(end))}
      {notes.length > 0 && (
        <Footnotes
          notes={notes}
          definitions={definitions}
          isGrowing={skipHighlight && parts.at(-1)?.at(-1)?.kind === 'note'}
        />
      )}
      {shown.length < text.length && (
        <Button className="my-3" onClick={() => startTransition(() => setLimit(limit + LONGEST_SHOWN))}>
          {t('answer.showRest', { count: formatNumber(text.length - shown.length) })}
        </Button>
      )}
    </KeptSelection>
  )
}

const estimateHeight = (blocks: AnswerBlock[]) =>
  sum(blocks.map(({ kind, text }) => (kind === 'note' ? 0 : heightOfText(text.length))))

function countFirst(parts: AnswerBlock[][], isAnswer: boolean): number {
  const heights = parts.map(estimateHeight)
  return countToFill(isAnswer ? heights.reverse() : heights)
}

function finishEnd(answer: SplitAnswer): SplitAnswer {
  const { parts } = answer
  const last = parts.at(-1)
  const block = last?.at(-1)
  if (!last || !block || (block.kind === 'code' && !block.isOpen)) return answer
  const finish = block.kind === 'code' ? finishCode : finishMarkup
  const finished = { ...block, text: finish(block.text) }
  return { ...answer, parts: [...parts.slice(0, -1), [...last.slice(0, -1), finished]] }
}

interface PartProps {
  blocks: AnswerBlock[]
  definitions: string
  isLater: boolean
}

const Part = memo(function Part({ blocks, definitions, isLater }: PartProps) {
  return (
    <div className="prose-part" data-later={isLater || undefined}>
      {blocks.map(({ kind, text, language, isContinued, isOpen }, index) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: as above
        if (kind === 'code') return <Code key={index} text={text} language={language} isOpen={isOpen} />
        if (kind === 'note') return null
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          <MarkdownBlock key={index} text={text} isContinued={isContinued} definitions={definitions} />
        )
      })}
    </div>
  )
})

const Code = memo(FencedCode)
