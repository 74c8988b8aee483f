import { FileCode } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { LazySyntaxHighlighter } from '../code/LazySyntaxHighlighter.tsx'
import { detectLang } from '../code/languages.ts'
import { shortPath } from '../diff/short-path.ts'
import { countLines } from '../tool-call/tool-input.ts'
import { InsertPathButton } from './InsertPathButton.tsx'

const SHORT_LINES = 40

/** A file, or the part of it that the agent has read. */
export function ReadOutputBlock({ output, filePath }: { output: string; filePath: string }) {
  const { t } = useTranslation('chat')
  const [isWhole, setWhole] = useState(false)
  const content = useMemo(() => dropNumbers(output), [output])
  const lines = useMemo(() => countLines(content), [content])
  const isLong = lines > SHORT_LINES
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
      <LazySyntaxHighlighter language={language} showLineNumbers className="output-code">
        {shown}
      </LazySyntaxHighlighter>
    </Plate>
  )
}

/** A part of a file arrives with a number before each line, a whole file without. */
const dropNumbers = (output: string) => (/^\d+\t/.test(output) ? output.replace(/^\d+\t/gm, '') : output)
