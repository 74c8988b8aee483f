import { type CSSProperties, memo, type ReactNode, useEffect, useMemo, useState } from 'react'
import { useUndrawn } from '../../../hooks/use-undrawn.ts'
import { classNames } from '../../ui/class-names.ts'
import { KeptSelection } from '../../ui/KeptSelection.tsx'
import './code.css'
import { highlight } from './highlight.ts'
import { normalizeLanguage } from './languages.ts'
import { cutPieces, LINES_PER_PART, splitParts, type TokenLine } from './token-lines.ts'

export interface LazySyntaxHighlighterProps {
  language?: string | undefined
  /** The code. */
  children: string
  /** Shows the code without colours, as long as it still grows. */
  skipHighlight?: boolean | undefined
  showLineNumbers?: boolean
  /** The number of the first line, for a piece out of a file. */
  firstLine?: number
  className?: string
}

/** How many parts of the code are drawn in one step. Two have more lines than fill the window. */
const DRAWN_FIRST = 2
const PART_HEIGHT = 18 * LINES_PER_PART

const NOT_COLOURED: (TokenLine[] | undefined)[] = []

/** Code in the colours of the theme, which arrive a moment later. What one copies from it is the code alone. */
export function LazySyntaxHighlighter({
  language,
  children: text,
  skipHighlight = false,
  showLineNumbers = false,
  firstLine = 1,
  className,
}: LazySyntaxHighlighterProps) {
  const known = normalizeLanguage(language)
  const parts = useMemo(() => splitParts(text), [text])
  const colours = useColours(text, skipHighlight ? 'plaintext' : known)
  const undrawn = useUndrawn(() => parts.length - DRAWN_FIRST, { step: DRAWN_FIRST })
  const lastLine = firstLine + parts.length * LINES_PER_PART
  return (
    <pre
      className={classNames('code', className)}
      data-numbered={showLineNumbers || undefined}
      style={{ '--digits': String(lastLine).length } as CSSProperties}
    >
      <KeptSelection as="code">
        {parts.slice(0, parts.length - undrawn).map((part, index) => (
          <CodePart
            // biome-ignore lint/suspicious/noArrayIndexKey: parts are only ever added at the end
            key={index}
            text={part}
            lines={colours[index]}
            firstLine={showLineNumbers ? firstLine + index * LINES_PER_PART : undefined}
          />
        ))}
        {undrawn > 0 && <span aria-hidden style={{ display: 'block', height: undrawn * PART_HEIGHT }} />}
      </KeptSelection>
    </pre>
  )
}

function useColours(text: string, language: string) {
  const [coloured, setColoured] = useState({ text, parts: NOT_COLOURED })
  useEffect(() => {
    if (language === 'plaintext') return
    return highlight(
      { text, language },
      {
        onAnswer({ part, lines }) {
          setColoured((before) => {
            const parts = before.text === text ? [...before.parts] : []
            parts[part] = lines
            return { text, parts }
          })
        },
      },
    )
  }, [text, language])
  return coloured.text === text ? coloured.parts : NOT_COLOURED
}

interface CodePartProps {
  text: string
  lines: TokenLine[] | undefined
  firstLine: number | undefined
}

const CodePart = memo(function CodePart({ text, lines, firstLine }: CodePartProps) {
  if (firstLine === undefined) return <span className="code-part">{lines ? colour(text, lines) : text}</span>
  return text.split(/(?<=\n)/).map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other name
    <span key={index} className="code-line" data-line={firstLine + index}>
      {lines?.[index] ? colour(line, [lines[index]]) : line}
    </span>
  ))
})

function colour(text: string, lines: TokenLine[]): ReactNode[] {
  return cutPieces(text, lines).map(({ at, text: piece, kind }) =>
    kind ? (
      <span key={at} className={`code-${kind}`}>
        {piece}
      </span>
    ) : (
      piece
    ),
  )
}
