import { toast } from 'sonner'
import type { ProviderConfig, RequestDebugInfo } from '../../base/api/provider.ts'
import { setLastDebugInfo } from '../../base/api/request-debug.ts'
import { ApiStreamError } from '../../base/api/stream-request.ts'
import { texts } from '../../locales/texts.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { tellUnanswered } from '../bots/tell-owner.ts'
import { explainFailure, nameFailure } from './explain-failure.ts'

interface Answer {
  sessionId: string
  messageId: string
  config: ProviderConfig
}

/** Says below the answer, and in a notice, what went wrong and what to do. `title` is for the log. */
export function tellFailure({ sessionId, messageId, config }: Answer, title: string, error: unknown): void {
  const sentence = explainFailure(error, config)
  console.error(`[${title}]`, error)
  const { getSessionMessages, addFailure } = useChatStore.getState()
  const failed = texts.t('answerFailed', { ns: 'notices' })
  const isForChat = getSessionMessages(sessionId).some(
    ({ id, source }) => id === messageId && source === 'bot',
  )
  const botId = isForChat && findSession(useChatStore.getState(), sessionId)?.pluginId
  // A bot's owner has asked nothing, and may have a hundred customers, so he gets no notice for each answer.
  if (botId) tellUnanswered(botId, nameFailure(error, config) ?? failed, sessionId)
  else toast.error(failed, { description: sentence })
  addFailure(sessionId, messageId, sentence)
  if (error instanceof ApiStreamError) keepDebugInfo(messageId, error.debugInfo)
}

export function keepDebugInfo(messageId: string, info: RequestDebugInfo): void {
  if (useSettingsStore.getState().devMode) setLastDebugInfo(messageId, info)
}
