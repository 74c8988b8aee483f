/*
 * Shows the matches of a search grouped by file. The parsed matches are flattened into one list of
 * rows, in which each file's name stands before its lines, so that a single `LongList` can hold
 * both kinds. Output that can't be parsed is shown as it is.
 */
import { Search } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { HighlightText } from '../../ui/HighlightText.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { InsertPathButton } from './InsertPathButton.tsx'
import { LongList } from './LongList.tsx'
import { OutputBlock } from './OutputBlock.tsx'
import { type GrepMatch, readMatches } from './parse-output.ts'

/** Lines that a search has found, under the files in which they stand. */
export function GrepOutputBlock({ output, pattern }: { output: string; pattern: string }) {
  const { t } = useTranslation('chat')
  const { matches, files } = useMemo(() => {
    const found = readMatches(output)
    // Files keep the order in which they first appear. Two matches in one file and one in another
    // make five rows, but are counted as 3 matches in 2 files.
    return { matches: found, files: found && Map.groupBy(found, ({ file }) => file) }
  }, [output])
  if (!matches || !files) return <OutputBlock output={output} />
  return (
    <Plate
      icon={<Search aria-hidden />}
      title={
        <>
          {t('toolCall.grepResults')} {pattern && `/${pattern}/`}
        </>
      }
      facts={t('toolCall.matchesInFiles', { matches: matches.length, files: files.size })}
      actions={<CopyButton iconOnly text={output} />}
    >
      <LongList items={[...files].flatMap(([file, found]) => [file, ...found])}>
        {(row, index) => <Row key={index} row={row} pattern={pattern} />}
      </LongList>
    </Plate>
  )
}

/** A file's name, or one of its lines. */
function Row({ row, pattern }: { row: string | GrepMatch; pattern: string }) {
  // A string is a heading, an object a match. The heading shows the last three parts, `a/b/c.ts`
  // for `src/a/b/c.ts`, but inserts the full path.
  if (typeof row === 'string') {
    return (
      <InsertPathButton path={row} className="output-file">
        {row.split(/[\\/]/).slice(-3).join('/')}
      </InsertPathButton>
    )
  }
  return (
    <div className="output-match" data-line={row.line}>
      <HighlightText text={row.text} pattern={pattern} />
    </div>
  )
}
