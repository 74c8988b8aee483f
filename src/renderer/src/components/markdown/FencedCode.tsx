import { useContext } from 'react'
import { CodeBlock } from './code/CodeBlock.tsx'
import { MermaidCodeBlock } from './diagrams/MermaidCodeBlock.tsx'
import { MarkdownParts } from './markdown-parts.ts'

export interface FencedCodeProps {
  /** The first word behind the fence; models also write "ts:src/main.ts". */
  language?: string | undefined
  text: string
  /** The code is still being written, and so neither coloured nor drawn. */
  isOpen?: boolean | undefined
}

/** Shows code of an answer as the name behind its fence says: plain, in colours, or as a diagram. */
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
