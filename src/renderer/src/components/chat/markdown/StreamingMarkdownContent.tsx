import { MarkdownContent } from './MarkdownContent.tsx'
import { useTypewriter } from './use-typewriter.ts'

/** The text of an answer, also while it is being written. */
export function StreamingMarkdownContent({ text, isStreaming }: { text: string; isStreaming: boolean }) {
  return <MarkdownContent text={useTypewriter(text, isStreaming)} skipHighlight={isStreaming} />
}
