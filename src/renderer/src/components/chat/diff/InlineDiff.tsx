import { memo, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { findChangedWords, type Piece } from './changed-words.ts'
import './diff.css'
import { computeDiff, type DiffChunk, type DiffLine, foldContext } from './line-diff.ts'

/** A file that was written anew has thousands of changed lines, which nobody reads at once. */
const LINES_AT_ONCE = 300

/** The changed lines of two texts, for the inside of a `Plate`; it scrolls by itself. */
export const InlineDiff = memo(function InlineDiff({
  oldText,
  newText,
}: {
  oldText: string
  newText: string
}) {
  const { chunks, words } = useMemo(() => {
    const lines = computeDiff(oldText, newText)
    return { chunks: foldContext(lines), words: findChangedWords(lines) }
  }, [oldText, newText])
  return (
    <div className="diff">
      {chunks.map((chunk, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the chunks of two texts never change
        <Chunk key={index} chunk={chunk} words={words} />
      ))}
    </div>
  )
})

function Chunk({ chunk, words }: { chunk: DiffChunk; words: Map<DiffLine, Piece[]> }) {
  const { t } = useTranslation('chat')
  const [shown, setShown] = useState(chunk.type === 'lines' ? LINES_AT_ONCE : 0)
  const hidden = chunk.lines.length - shown
  const label = chunk.type === 'lines' ? 'fileChange.moreLines' : 'fileChange.unchangedLines'
  return (
    <>
      {chunk.lines.slice(0, shown).map((line) => (
        <Line key={`${line.type} ${line.oldNum ?? line.newNum}`} line={line} words={words.get(line)} />
      ))}
      {hidden > 0 && (
        <button type="button" onClick={() => setShown(shown + LINES_AT_ONCE)}>
          {t(label, { count: hidden })}
        </button>
      )}
    </>
  )
}

const SIGNS = { keep: '', add: '+', del: '-' }
const TAGS = { keep: 'div', add: 'ins', del: 'del' } as const

function Line({ line, words }: { line: DiffLine; words: Piece[] | undefined }) {
  // `ins` and `del` tell a screen reader what the colours tell the eye.
  const Tag = TAGS[line.type]
  return (
    <Tag data-line={line.oldNum ?? line.newNum} data-sign={SIGNS[line.type]}>
      {words
        ? words.map(({ text, isChanged }, index) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: the words of a line never change
            isChanged ? <mark key={index}>{text}</mark> : text,
          )
        : line.text || '\n'}
    </Tag>
  )
}
