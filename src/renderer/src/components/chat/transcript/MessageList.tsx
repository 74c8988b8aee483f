import { ArrowDown, ArrowUp, RefreshCw } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isReplaced } from '../../../base/api/context.ts'
import { blocksOf } from '../../../base/api/messages.ts'
import { useChatActions } from '../../../hooks/use-chat-actions.ts'
import { endsInReport, isQuestion, isToolResults } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { FollowsEndContext } from '../use-open-while.ts'
import { EmptyConversation } from './EmptyConversation.tsx'
import { MessageItem } from './MessageItem.tsx'
import { buildRenderableMessageMeta } from './renderable-messages.ts'
import './transcript.css'
import { withNote } from '../../../locales/combine.ts'
import { useFollowing } from './use-following.ts'
import { type LeftPlace, useLeftPlace } from './use-left-place.ts'
import { useSearchedMessage, useShownPlace } from './use-searched-message.ts'
import { useVisibleEnd } from './use-visible-end.ts'
import { useVisit, type Visit } from './use-visit.ts'

/** The conversation on screen. Give it the session's id as its key, so that each one begins at its own end. */
export function MessageList({ sessionId }: { sessionId: string | null }) {
  const { t } = useTranslation('controls')
  const [visit, goTo] = useVisit(sessionId)
  const messageCount = useChatStore((state) => state.getSessionMessages(sessionId ?? '').length)
  const isLoading = useChatStore(({ sessions }) => {
    const session = sessions.find(({ id }) => id === sessionId)
    return session !== undefined && !session.messagesLoaded && session.messageCount > 0
  })
  if (isLoading) {
    return (
      <div className="transcript-loading">
        <Spinner />
        {t('loading')}
      </div>
    )
  }
  if (!sessionId || !messageCount) return <EmptyConversation />
  return <Messages key={visit.number} sessionId={sessionId} visit={visit} onGoTo={goTo} />
}

interface MessagesProps {
  sessionId: string
  visit: Visit
  /** Scrolls to a place that the reader has left, or to the end of the conversation when none is given. */
  onGoTo(left?: LeftPlace): void
}

function Messages({ sessionId, visit, onGoTo }: MessagesProps) {
  const { t } = useTranslation(['chat', 'common'])
  const { retryLastMessage } = useChatActions()
  const messages = useChatStore((state) => state.getSessionMessages(sessionId))
  const streamingMessageId = useChatStore((state) => state.streamingMessageId)

  const last = messages.at(-1)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a text that grows makes a new list with the same messages
  const { items, hasAssistantMessages } = useMemo(
    () => buildRenderableMessageMeta(messages, streamingMessageId),
    // The results of a round come one by one into the last message, which then has the role "user".
    [messages.length, messages[0]?.id, last?.role === 'user' ? last : last?.id, streamingMessageId],
  )
  const searched = useSearchedMessage(visit, messages, items)
  const list = useRef<HTMLElement>(null)
  const { firstDrawn, end, hiddenMessageCount, showEarlier, laterMessageCount, showLater } = useVisibleEnd(
    messages,
    items.length,
    list,
    searched?.index,
  )
  const isCut = laterMessageCount > 0
  const { isFollowing, followsEnd, follow, showPlace, ...handlers } = useFollowing(list, isCut)
  useShownPlace(searched, list, showPlace)
  const goToEnd = () => (isCut ? onGoTo() : follow())

  const [left, forgetLeft] = useLeftPlace(sessionId, messages, list, followsEnd)
  const goBack = (place: LeftPlace) => {
    forgetLeft()
    const item = list.current?.querySelector(`[data-message="${CSS.escape(place.messageId)}"]`)
    if (item) showPlace(item.getBoundingClientRect().top, place.distance)
    else onGoTo(place)
  }

  const [seenBefore] = useState(streamingMessageId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new answer leads to the end
  useEffect(() => {
    if (!streamingMessageId || streamingMessageId === seenBefore) return
    const question = messages.findLast((message) => message.role === 'user' && !isToolResults(message))
    // A user who sends a message wants to see it. One that has waited in a queue leaves the reader where they are.
    if (question?.source) return
    forgetLeft()
    goToEnd()
  }, [streamingMessageId])

  const isForChat = messages.findLast(isQuestion)?.source === 'bot'
  // An answer that people in the bot's chat have already read can't be replaced, so there is no "Retry".
  const isTold =
    isForChat && last !== undefined && !blocksOf(last).some(({ type }) => /failure|cut_off/.test(type))
  const mayAnswerAgain = !endsInReport(messages) && !isTold

  return (
    <div className="transcript">
      <section
        ref={list}
        aria-label={t('messageList.messages')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        tabIndex={0}
        {...handlers}
      >
        <div className="ui-column" data-transcript>
          {hiddenMessageCount > 0 && (
            <Button variant="ghost" className="mx-auto" onClick={showEarlier}>
              {withNote(t('messageList.loadMoreMessages'), String(hiddenMessageCount))}
            </Button>
          )}
          <FollowsEndContext value={followsEnd}>
            <ol>
              {items.slice(firstDrawn, end).map((item) => {
                const { messageIndex, isLastUserMessage, toolResults } = item
                const message = messages[messageIndex]
                if (!message || message.role === 'system') return null
                return (
                  <li
                    key={message.id}
                    data-message={message.id}
                    data-searched={item === searched?.item || undefined}
                    data-replaced={isReplaced(message) || undefined}
                    data-in-chat={message.source === 'bot' || undefined}
                  >
                    <MessageItem
                      message={message}
                      isStreaming={message.id === streamingMessageId}
                      isLastUserMessage={isLastUserMessage}
                      toolResults={toolResults}
                    />
                  </li>
                )
              })}
            </ol>
          </FollowsEndContext>
          <footer>
            {isCut && (
              <Button variant="ghost" size="sm" icon={<ArrowDown aria-hidden />} onClick={showLater}>
                {withNote(t('messageList.loadLaterMessages'), String(laterMessageCount))}
              </Button>
            )}
            {/* Stands before "Retry", which appears when an answer ends and would else take this button's place below the
               pointer. */}
            {left && !searched && (
              <Button variant="ghost" size="sm" icon={<ArrowUp aria-hidden />} onClick={() => goBack(left)}>
                {t('messageList.backToLeftPlace')}
              </Button>
            )}
            {!isCut && !streamingMessageId && hasAssistantMessages && mayAnswerAgain && (
              <Button
                variant="ghost"
                size="sm"
                icon={<RefreshCw aria-hidden />}
                onClick={() => void retryLastMessage()}
              >
                {isForChat ? t('bots.answerAgain') : t('common:action.retry')}
              </Button>
            )}
          </footer>
        </div>
      </section>
      {!isFollowing && (
        <IconButton
          variant="secondary"
          className="transcript-to-end"
          label={t('messageList.scrollToBottom')}
          icon={<ArrowDown />}
          onClick={goToEnd}
        />
      )}
      <p role="status" className="sr-only">
        {streamingMessageId && t('common:status.working')}
      </p>
    </div>
  )
}
