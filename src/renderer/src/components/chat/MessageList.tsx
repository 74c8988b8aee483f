import { useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { UnifiedMessage } from '../../lib/api/messages.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { Message } from './Message.tsx'

const NO_MESSAGES: UnifiedMessage[] = []
/** A reader who is this near to the end wants to see what comes. */
const FOLLOW_DISTANCE = 40

export function MessageList({ sessionId }: { sessionId: string | null }) {
  const { t } = useTranslation('chat')
  const messages = useChatStore(
    (state) => state.sessions.find(({ id }) => id === sessionId)?.messages ?? NO_MESSAGES,
  )
  const list = useRef<HTMLDivElement>(null)
  const follows = useRef(true)

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the messages' growth that moves the end
  useLayoutEffect(() => {
    if (follows.current) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [messages])

  return (
    <div
      ref={list}
      className="min-h-0 flex-1 overflow-y-auto px-6 py-5"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        follows.current = scrollHeight - scrollTop - clientHeight < FOLLOW_DISTANCE
      }}
    >
      {messages.length ? (
        <ol className="mx-auto max-w-3xl space-y-5">
          {messages.map((message) => (
            <Message key={message.id} message={message} />
          ))}
        </ol>
      ) : (
        <p className="flex h-full items-center justify-center text-ink-faint">
          {t('messageList.startConversation')}
        </p>
      )}
    </div>
  )
}
