/*
 * Shows a file's content in a plate, in one of three sizes. While the content streams, all of it
 * is shown without highlighting or line numbers, and the box follows its end. Afterwards a long
 * file is cut to its first lines, until a button shows the rest.
 */
import { FileText } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { LazySyntaxHighlighter } from '../../markdown/code/LazySyntaxHighlighter.tsx'
import { detectLang } from '../../markdown/code/languages.ts'
import type { Tone } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { countLines } from '../tool-call/tool-input.ts'
import './file-change.css'

/**
 * The cut applies only above this number, so a file of exactly 50 lines gets no button.
 */
const SHORT_LINES = 50

export interface WrittenFileProps {
  path: string
  content: string
  /** The content still arrives. */
  isStreaming: boolean
  /** Shows the file's name. Set where nothing above the content shows it already. */
  hasTitle?: boolean
  tone?: Tone | undefined
}

/** A file as the agent writes it: its end while it grows, then its beginning. */
export function WrittenFile({ path, content, isStreaming, hasTitle, tone }: WrittenFileProps) {
  const { t } = useTranslation('chat')
  // Only ever set to true: a file once shown whole stays so while this component is mounted.
  const [isWhole, setWhole] = useState(false)
  const lines = useMemo(() => countLines(content), [content])
  const box = useFollowEnd<HTMLDivElement>(content, isStreaming)
  // A finished file of 120 lines hides 70, the number that the button names; a growing one hides
  // nothing.
  const hidden = isStreaming || isWhole ? 0 : Math.max(0, lines - SHORT_LINES)
  // The limit makes `split` drop everything after the first 50 lines.
  const shown = hidden ? content.split('\n', SHORT_LINES).join('\n') : content
  const language = detectLang(path)
  // Without `hasTitle` this spreads to no props at all, so the plate gets no header from here.
  const title = hasTitle && {
    icon: <FileText aria-hidden />,
    title: t('toolCall.content'),
    facts: `${language} · ${t(isStreaming ? 'toolCall.linesSoFar' : 'toolCall.lines', { count: lines })}`,
    actions: <CopyButton iconOnly text={content} />,
  }
  return (
    <Plate
      {...title}
      tone={tone}
      footer={
        hidden > 0 && (
          <Button variant="ghost" size="sm" onClick={() => setWhole(true)}>
            {t('fileChange.moreLines', { count: hidden })}
          </Button>
        )
      }
    >
      <div
        ref={box}
        className="written-file"
        data-size={isStreaming ? 'growing' : isWhole ? 'whole' : 'short'}
      >
        <LazySyntaxHighlighter language={language} skipHighlight={isStreaming} showLineNumbers={!isStreaming}>
          {shown}
        </LazySyntaxHighlighter>
      </div>
    </Plate>
  )
}
