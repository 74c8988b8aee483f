/** The title of the window tells from afar how the agents stand. */
import { findWaitingSessions } from '../../hooks/waiting-sessions.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useQuestionStore } from '../../stores/question-store.ts'
import { runningSubAgentNames } from './title-bar/running-sub-agents.ts'

interface Standing {
  sessionTitle: string | undefined
  /** How many things wait for the user, in all conversations. */
  pending: number
  /** The names of the running sub-agents, with commas between. */
  subAgents: string
  isStreaming: boolean
}

export function windowTitle({ sessionTitle, pending, subAgents, isStreaming }: Standing): string {
  const base = sessionTitle ? `${shownTitle(sessionTitle)} — Zenthari` : 'Zenthari'
  if (pending) return `${texts.t('titleBar.pending', { ns: 'layout', count: pending })} ${base}`
  if (subAgents) return `🧠 ${subAgents} | ${base}`
  return isStreaming ? `⏳ ${base}` : base
}

export function keepWindowTitle(): () => void {
  const update = () => {
    const chat = useChatStore.getState()
    const agent = useAgentStore.getState()
    const title = windowTitle({
      sessionTitle: chat.getActiveSession()?.title,
      pending: findWaitingSessions().length,
      subAgents: runningSubAgentNames(agent),
      isStreaming: chat.streamingMessageId !== null,
    })
    // Text arrives many times a second, and each write would tell the system of a new title.
    if (document.title !== title) document.title = title
  }
  update()
  let timer: ReturnType<typeof setTimeout> | undefined
  const updateSoon = () => {
    timer ??= setTimeout(() => {
      timer = undefined
      update()
    })
  }
  const stops = [useChatStore, useAgentStore, useQuestionStore].map(({ subscribe }) => subscribe(updateSoon))
  texts.on('languageChanged', updateSoon)
  return () => {
    texts.off('languageChanged', updateSoon)
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
