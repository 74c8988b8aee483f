import { MarkdownContent, type MarkdownContentProps } from './MarkdownContent.tsx'
import { useTypewriter } from './use-typewriter.ts'

interface StreamingMarkdownContentProps extends Pick<MarkdownContentProps, 'text' | 'isAnswer'> {
  isStreaming: boolean
}

/** The text of an answer, also while it is being written. */
export function StreamingMarkdownContent({ text, isStreaming, isAnswer }: StreamingMarkdownContentProps) {
  const shown = useTypewriter(text, isStreaming)
  return <MarkdownContent text={shown} skipHighlight={isStreaming} isAnswer={isAnswer} />
}
