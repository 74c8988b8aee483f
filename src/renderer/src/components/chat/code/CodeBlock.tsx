/*
 * Draws code on a plate titled with its language, or "text" if none is given; the copy button gets
 * the same string that the highlighter draws.
 */
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { LazySyntaxHighlighter } from './LazySyntaxHighlighter.tsx'

export interface CodeBlockProps {
  language?: string | undefined
  children: string
  skipHighlight?: boolean | undefined
}

export function CodeBlock({ language = 'text', children, skipHighlight }: CodeBlockProps) {
  return (
    <Plate kind="code" title={language} actions={<CopyButton text={children} />}>
      <LazySyntaxHighlighter language={language} skipHighlight={skipHighlight}>
        {children}
      </LazySyntaxHighlighter>
    </Plate>
  )
}
