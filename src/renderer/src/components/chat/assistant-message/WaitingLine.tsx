import { type ReactNode, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useNow } from '../../../hooks/use-now.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useWaitingStore, type Wait } from '../../../stores/waiting-store.ts'
import { announce } from '../../ui/announce.ts'
import { formatSeconds } from '../format-elapsed.ts'

/** The end of the answer that is being written: what its run waits for, or else `otherwise`, which shows that it goes on. */
export function WaitingLine({ otherwise }: { otherwise: ReactNode }) {
  const sessionId = useChatStore(({ activeSessionId }) => activeSessionId)
  const wait = useWaitingStore(({ waits }) => waits.findLast((wait) => wait.sessionId === sessionId))
  if (!wait) return otherwise
  return (
    <Waiting>
      <ToldWait {...wait} />
    </Waiting>
  )
}

export function ToldWait({ text, values, startedAt, until }: Wait) {
  const { t } = useTranslation('chat')
  const now = useNow(true)
  const sentence = t(`waiting.${text}`, values)
  // Screen readers get the time left once: one that reads out every second lets nobody listen to anything else.
  const tellLeft = (ms: number) => t('waiting.seconds', { count: Math.max(0, Math.round(ms / 1000)) })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language says nothing new
  useEffect(() => {
    announce(until ? `${sentence} ${tellLeft(until - Date.now())}` : sentence)
  }, [sentence, until])
  return (
    <>
      {sentence}
      <span className="facts">{until ? tellLeft(until - now) : formatSeconds(now - startedAt)}</span>
    </>
  )
}

/** Moving dots, and beside them what the user waits for. */
export function Waiting({ children }: { children: ReactNode }) {
  return (
    <p className="answer-waiting">
      <span aria-hidden>
        <i />
        <i />
        <i />
      </span>
      {children}
    </p>
  )
}
