import { useContext } from 'react'
import { CodeBlock } from './code/CodeBlock.tsx'
import { MermaidCodeBlock } from './diagrams/MermaidCodeBlock.tsx'
import { MarkdownParts } from './markdown-parts.ts'

export interface FencedCodeProps {
  /** The first word behind the fence; models also write "ts:src/main.ts". */
  language?: string | undefined
  text: string
  /** Still being written: neither coloured nor drawn. */
  isOpen?: boolean | undefined
}

/** Code in an answer, by what stands behind its fence. */
export function FencedCode({ language, text, isOpen }: FencedCodeProps) {
  const { Diagram = MermaidCodeBlock } = useContext(MarkdownParts)
  if (!language) {
    return (
      <pre className="prose-code">
        <code>{text}</code>
      </pre>
    )
  }
  const name = /^[\w+#-]+/.exec(language)?.[0]
  if (name?.toLowerCase() === 'mermaid' && !isOpen) return <Diagram code={text} />
  return (
    <CodeBlock language={name} skipHighlight={isOpen}>
      {text}
    </CodeBlock>
  )
}
