/*
 * Frames code in a plate titled with its language. The highlighter and the copy button get the
 * same string, so copying works before any colours arrive.
 */
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { LazySyntaxHighlighter } from './LazySyntaxHighlighter.tsx'

export interface CodeBlockProps {
  language?: string | undefined
  children: string
  skipHighlight?: boolean | undefined
}

/**
 * Without a language, "text" is normalised to "plaintext", for which no highlighting is requested.
 */
export function CodeBlock({ language = 'text', children, skipHighlight }: CodeBlockProps) {
  const { t } = useTranslation('chat')
  return (
    <Plate
      kind="code"
      label={t('answer.codeIn', { language })}
      title={language}
      actions={<CopyButton text={children} />}
    >
      <LazySyntaxHighlighter language={language} skipHighlight={skipHighlight}>
        {children}
      </LazySyntaxHighlighter>
    </Plate>
  )
}
