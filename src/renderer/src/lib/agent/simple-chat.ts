/** One request without tools: the answer of a session in mode "chat". */
import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import type { ProviderConfig, RequestDebugInfo, StreamEvent } from '../api/provider.ts'
import { ProviderRequestError } from '../api/provider-request-error.ts'
import { createProvider } from '../api/registry.ts'
import { setLastDebugInfo } from '../api/request-debug.ts'
import { ApiStreamError } from '../api/stream-request.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { EmptyAnswerError, explainFailure } from './explain-failure.ts'
import { contextTokensOf } from './usage.ts'

/** Fills the empty assistant message that ends the session. */
export async function runSimpleChat(
  sessionId: string,
  messageId: string,
  config: ProviderConfig,
  signal: AbortSignal,
): Promise<void> {
  const store = useChatStore.getState()
  const writer = createAnswerWriter(sessionId, messageId)
  let isEmpty = true
  let reported: ProviderRequestError | undefined

  const keepDebugInfo = (info: RequestDebugInfo) => {
    if (useSettingsStore.getState().devMode) setLastDebugInfo(messageId, info)
  }
  const fail = (title: string, error: unknown) => {
    const message = explainFailure(error, config)
    console.error(`[${title}]`, error)
    toast.error(texts.t('answerFailed', { ns: 'notices' }), { description: message })
    store.appendTextDelta(sessionId, messageId, `\n\n> **Error:** ${message}`)
  }
  const receive = (event: StreamEvent) => {
    switch (event.type) {
      case 'thinking_delta':
        isEmpty = false
        return writer.think(event.thinking)
      case 'thinking_encrypted':
        writer.flush()
        return store.setThinkingEncryptedContent(
          sessionId,
          messageId,
          event.thinkingEncryptedContent,
          event.thinkingEncryptedProvider,
        )
      case 'text_delta':
        isEmpty = false
        return writer.say(event.text)
      case 'message_end': {
        writer.flush()
        writer.endThinking()
        const { usage } = event
        if (!usage) return
        const contextTokens = contextTokensOf(usage)
        return store.updateMessage(sessionId, messageId, { usage: { ...usage, contextTokens } })
      }
      case 'request_debug':
        return keepDebugInfo(event.debugInfo)
      case 'error':
        reported ??= new ProviderRequestError(event.error)
    }
  }

  try {
    const conversation = store.getSessionMessages(sessionId).filter(({ id }) => id !== messageId)
    for await (const event of createProvider(config).sendMessage(conversation, [], config, signal)) {
      if (signal.aborted) break
      receive(event)
    }
    writer.flush()
    if (signal.aborted) return
    if (reported) fail('Chat Error', reported)
    else if (isEmpty) throw new EmptyAnswerError()
  } catch (error) {
    writer.flush()
    if (signal.aborted) return
    fail('Chat failed', error)
    if (error instanceof ApiStreamError) keepDebugInfo(error.debugInfo)
  }
}
