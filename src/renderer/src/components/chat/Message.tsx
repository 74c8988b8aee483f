import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import type { ContentBlock, ToolUseBlock, UnifiedMessage } from '../../lib/api/messages.ts'
import { Spinner } from '../ui/Spinner.tsx'
import { StreamingMarkdownContent } from './markdown/StreamingMarkdownContent.tsx'
import { ThinkingBlock } from './thinking/ThinkingBlock.tsx'
import type { StoredResult } from './tool-call/call-view.ts'
import { groupToolCalls } from './tool-call/group-calls.ts'
import { ToolCalls } from './tool-call/ToolCalls.tsx'

interface MessageProps {
  message: UnifiedMessage
  isStreaming: boolean
  results: ReadonlyMap<string, StoredResult>
}

/** Redrawn only when this message changes: every piece of streamed text changes one. */
export const Message = memo(function Message({ message, isStreaming, results }: MessageProps) {
  const { t } = useTranslation('chat')
  const blocks: ContentBlock[] =
    typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content
  if (blocks.length && blocks.every(({ type }) => type === 'tool_result')) return null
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
        groupToolCalls(blocks).map((item, index) =>
          Array.isArray(item) ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
            <div key={index} className="ui-steps text-sm whitespace-normal">
              <ToolCalls blocks={item} results={results} isLive={isStreaming} />
            </div>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <Block key={index} block={item} role={message.role} isStreaming={isStreaming} />
          ),
        )
      )}
    </li>
  )
})

interface BlockProps {
  block: Exclude<ContentBlock, ToolUseBlock>
  role: UnifiedMessage['role']
  isStreaming: boolean
}

function Block({ block, role, isStreaming }: BlockProps) {
  switch (block.type) {
    case 'text':
      return role === 'assistant' ? (
        <StreamingMarkdownContent text={block.text} isStreaming={isStreaming} />
      ) : (
        <Paragraphs text={block.text} />
      )
    case 'thinking':
      return (
        <div className="ui-steps text-sm whitespace-normal">
          <ThinkingBlock {...block} isStreaming={isStreaming} />
        </div>
      )
    case 'image':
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
