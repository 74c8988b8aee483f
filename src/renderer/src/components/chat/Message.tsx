import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import type { ContentBlock, UnifiedMessage } from '../../lib/api/messages.ts'
import { Spinner } from '../ui/Spinner.tsx'
import { StreamingMarkdownContent } from './markdown/StreamingMarkdownContent.tsx'

interface MessageProps {
  message: UnifiedMessage
  isStreaming: boolean
}

/** Redrawn only when this message changes: every piece of streamed text changes one. */
export const Message = memo(function Message({ message, isStreaming }: MessageProps) {
  const { t } = useTranslation('chat')
  const blocks: ContentBlock[] =
    typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content
  const isEmpty = blocks.every((block) => block.type === 'text' && !block.text)
  // An answer that was stopped before its first word.
  if (isEmpty && !isStreaming) return null

  return (
    <li
      data-role={message.role}
      className="text-base whitespace-pre-wrap data-[role=user]:ml-auto data-[role=user]:w-fit data-[role=user]:max-w-[85%] data-[role=user]:rounded-lg data-[role=user]:bg-accent-soft data-[role=user]:px-3.5 data-[role=user]:py-2"
    >
      {message.role === 'user' && <span className="sr-only">{t('userMessage.you')}</span>}
      {isEmpty ? (
        <Spinner label={t('thinking.thinkingEllipsis')} />
      ) : (
        blocks.map((block, index) =>
          block.type === 'text' && message.role === 'assistant' ? (
            <StreamingMarkdownContent
              // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
              key={index}
              text={block.text}
              isStreaming={isStreaming && index === blocks.length - 1}
            />
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <Block key={index} block={block} />
          ),
        )
      )}
    </li>
  )
})

function Block({ block }: { block: ContentBlock }) {
  const { t } = useTranslation('chat')
  switch (block.type) {
    case 'text':
      return <Paragraphs text={block.text} />
    case 'thinking':
      return (
        <details className="mb-2 text-sm text-ink-soft">
          <summary className="cursor-default">{t('thinking.thoughts')}</summary>
          {block.thinking}
        </details>
      )
    case 'image':
    case 'tool_use':
    case 'tool_result':
      return null
  }
}

/** What is finished of a growing answer is laid out once: only its last paragraph changes. */
function Paragraphs({ text }: { text: string }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs are only ever added at the end
  return text.split(/\n{2,}/).map((paragraph, index) => <Paragraph key={index} text={paragraph} />)
}

/** Kerned, a long run of one letter takes the browser minutes to break into lines. */
const LONG_TEXT = 10_000

const Paragraph = memo(function Paragraph({ text }: { text: string }) {
  const style = text.length > LONG_TEXT ? { fontKerning: 'none' as const } : undefined
  return (
    <p className="not-first-of-type:mt-3" style={style}>
      {text}
    </p>
  )
})
