import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { UnifiedMessage } from '../../lib/api/messages.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { Button } from '../ui/Button.tsx'
import { Message } from './Message.tsx'
import type { StoredResult } from './tool-call/call-view.ts'

/** Long conversations open with their end; the rest is drawn when it is asked for. */
const INITIAL_VISIBLE_MESSAGE_COUNT = 120
const LOAD_MORE_MESSAGE_STEP = 80
/** A reader who is this near to the end wants to see what comes. */
const FOLLOW_DISTANCE = 40

export function MessageList({ sessionId }: { sessionId: string | null }) {
  const { t } = useTranslation(['chat', 'common'])
  const messages = useChatStore((state) => state.getSessionMessages(sessionId ?? ''))
  const streamingMessageId = useChatStore((state) => state.streamingMessageId)
  const [visibleCount, setVisibleCount] = useState(INITIAL_VISIBLE_MESSAGE_COUNT)
  const hiddenMessageCount = Math.max(0, messages.length - visibleCount)
  // Results come in messages of their own, which never change.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const results = useMemo(() => collectResults(messages), [messages.length])
  const list = useRef<HTMLElement>(null)
  const follows = useRef(true)
  const lastTop = useRef(0)

  // Whoever sends a message wants to see it, wherever they were reading.
  useLayoutEffect(() => {
    if (streamingMessageId) follows.current = true
  }, [streamingMessageId])

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the messages' growth that moves the end
  useLayoutEffect(() => {
    if (!follows.current || !list.current) return
    list.current.scrollTo({ top: list.current.scrollHeight })
    lastTop.current = list.current.scrollTop
  }, [messages])

  return (
    <section
      ref={list}
      aria-label={t('common:unit.messages')}
      className="min-h-0 flex-1 overflow-y-auto px-3.5 py-5 -outline-offset-2 [scrollbar-gutter:stable_both-edges]"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // The smallest step upwards stops it: a touchpad makes many, and each would be undone by the next text.
        const distance = scrollTop < lastTop.current ? 1 : FOLLOW_DISTANCE
        follows.current = scrollHeight - scrollTop - clientHeight < distance
        lastTop.current = scrollTop
      }}
    >
      {messages.length ? (
        <ol className="mx-auto max-w-3xl space-y-5">
          {hiddenMessageCount > 0 && (
            <li className="text-center">
              <Button variant="ghost" onClick={() => setVisibleCount(visibleCount + LOAD_MORE_MESSAGE_STEP)}>
                加载更早消息 ({hiddenMessageCount})
              </Button>
            </li>
          )}
          {messages.slice(hiddenMessageCount).map((message) => (
            <Message
              key={message.id}
              message={message}
              isStreaming={message.id === streamingMessageId}
              results={results}
            />
          ))}
        </ol>
      ) : (
        <p className="flex h-full items-center justify-center text-ink-faint">
          {t('messageList.startConversation')}
        </p>
      )}
    </section>
  )
}

function collectResults(messages: UnifiedMessage[]): ReadonlyMap<string, StoredResult> {
  const blocks = messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content))
  return new Map(blocks.flatMap((block) => (block.type === 'tool_result' ? [[block.toolUseId, block]] : [])))
}
