/*
 * Shows file text with syntax highlighting and line numbers, and folds it to its first lines when
 * it is long. For a part of a file, the numbers in the output are first split off: the first one
 * sets where the numbering starts, and the rest of the text goes to the counter, the copy button
 * and the highlighter.
 */
import { FileCode } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { LazySyntaxHighlighter } from '../../markdown/code/LazySyntaxHighlighter.tsx'
import { detectLang } from '../../markdown/code/languages.ts'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { shortPath } from '../diff/short-path.ts'
import { countLines } from '../tool-call/tool-input.ts'
import { InsertPathButton } from './InsertPathButton.tsx'

const SHORT_LINES = 40

export interface ReadOutputBlockProps {
  output: string
  filePath: string
  /** Each line of the output then begins with its number. */
  isPart: boolean
}

/** A file, or the part of it that the agent has read. */
export function ReadOutputBlock({ output, filePath, isPart }: ReadOutputBlockProps) {
  const { t } = useTranslation('chat')
  const [isWhole, setWhole] = useState(false)
  // An output that begins with "12", a tab and "foo" starts the numbering at 12. The lookahead
  // keeps the tab out of the match; without a number, counting starts at 1.
  const firstLine = isPart ? Number(/^\d+(?=\t)/.exec(output)?.[0] ?? 1) : 1
  // Done for parts only, since a line of a whole file may itself begin with digits and a tab.
  const content = useMemo(() => (isPart ? output.replace(/^\d+\t/gm, '') : output), [output, isPart])
  const lines = useMemo(() => countLines(content), [content])
  const isLong = lines > SHORT_LINES
  // The limit of `split` drops what follows: of 41 lines, 40 are joined again.
  const shown = isLong && !isWhole ? content.split('\n', SHORT_LINES).join('\n') : content
  const language = detectLang(filePath)
  return (
    <Plate
      icon={<FileCode aria-hidden />}
      title={<InsertPathButton path={filePath}>{shortPath(filePath)}</InsertPathButton>}
      facts={`${language} · ${t('toolCall.lines', { count: lines })}`}
      actions={<CopyButton iconOnly text={content} />}
      footer={
        isLong && (
          <Button variant="ghost" size="sm" aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
            {isWhole ? t('toolCall.showFirst40') : t('toolCall.showAllLines', { count: lines })}
          </Button>
        )
      }
    >
      <LazySyntaxHighlighter
        language={language}
        showLineNumbers
        firstLine={firstLine}
        className="output-code"
      >
        {shown}
      </LazySyntaxHighlighter>
    </Plate>
  )
}
