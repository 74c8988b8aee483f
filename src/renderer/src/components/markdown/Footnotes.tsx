/** Notes are numbered through the whole text, and stand below it. */
import { CornerLeftUp } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useUndrawn } from '../../hooks/use-undrawn.ts'
import { MarkdownBlock } from './MarkdownBlock.tsx'
import { goToNote } from './NoteMark.tsx'
import type { AnswerBlock, SplitAnswer } from './split-blocks.ts'

interface NumberedNotes {
  notes: { number: number; text: string }[]
  /** A line for each note, such as "[^a]: 1", by which the blocks of the text know its number. */
  numbers: string
}

/**
 * The notes of a text mostly come last. While the text grows, a mark such as "[^1]" gets its number before there is a note:
 * it would otherwise show as "[^1]" for minutes, and all of the text would be drawn again once the note comes.
 */
export function numberNotes({ parts, noteLabels }: SplitAnswer, isGrowing: boolean): NumberedNotes {
  if (!noteLabels.length) return { notes: [], numbers: '' }
  const blocks = parts.flat().filter(({ kind }) => kind === 'note')
  const known = new Set(blocks.map(({ label }) => label))
  const labels = noteLabels.filter((label) => known.has(label) || (isGrowing && /^\d+$/.test(label)))
  const numberOf = ({ label = '' }: AnswerBlock) => labels.indexOf(label) + 1
  return {
    notes: blocks
      .map((block) => ({ number: numberOf(block), text: block.text }))
      .sort((a, b) => a.number - b.number),
    numbers: labels.map((label, index) => `[^${label}]: ${index + 1}\n`).join(''),
  }
}

interface FootnotesProps extends Pick<NumberedNotes, 'notes'> {
  definitions: string
  /** The model is still writing the last note. */
  isGrowing: boolean
}

const DRAWN_FIRST = 10

export function Footnotes({ notes, definitions, isGrowing }: FootnotesProps) {
  const { t } = useTranslation('chat')
  const undrawn = useUndrawn(() => notes.length - DRAWN_FIRST, { step: DRAWN_FIRST })
  return (
    <section
      className={isGrowing ? 'prose-notes prose-part' : 'prose-notes'}
      aria-label={t('answer.footnotes')}
    >
      <ol>
        {notes.slice(undrawn).map(({ number, text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two may have the same number
          <li key={undrawn + index} value={number} data-note={number} tabIndex={-1}>
            <MarkdownBlock text={text} definitions={definitions} />
            {!isGrowing && (
              <button
                type="button"
                aria-label={t('answer.backToText')}
                onClick={({ currentTarget }) => goToNote(currentTarget, `[data-note-mark="${number}"]`)}
              >
                <CornerLeftUp aria-hidden />
              </button>
            )}
          </li>
        ))}
      </ol>
    </section>
  )
}
