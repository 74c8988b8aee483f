/** One request without tools: the answer of a session in mode "chat". */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import type { ProviderConfig, RequestDebugInfo } from '../api/provider.ts'
import { createProvider } from '../api/registry.ts'
import { setLastDebugInfo } from '../api/request-debug.ts'
import { ApiStreamError } from '../api/stream-request.ts'
import { explainFailure } from './explain-failure.ts'
import { createStreamDeltaBuffer } from './stream-delta-buffer.ts'

/** Some models think in the answer itself and end it with this tag. */
const CLOSING_THINK_TAG = /<\s*\/\s*think\s*>/i

/** Fills the empty assistant message that ends the session. */
export async function runSimpleChat(
  sessionId: string,
  messageId: string,
  config: ProviderConfig,
  signal: AbortSignal,
): Promise<void> {
  const store = useChatStore.getState()
  const buffer = createStreamDeltaBuffer(sessionId, messageId)
  let thinkingSeen = false
  let thinkingDone = false
  let isEmpty = true

  const completeThinking = () => {
    buffer.flushNow()
    thinkingDone = true
    store.completeThinking(sessionId, messageId)
  }
  const receiveText = (text: string) => {
    const tag = thinkingSeen && !thinkingDone ? CLOSING_THINK_TAG.exec(text) : null
    if (tag) {
      buffer.pushThinking(text.slice(0, tag.index))
      completeThinking()
      buffer.pushText(text.slice(tag.index + tag[0].length))
      return
    }
    if (!thinkingSeen && !thinkingDone) completeThinking()
    buffer.pushText(text)
  }
  const keepDebugInfo = (info: RequestDebugInfo) => {
    if (useSettingsStore.getState().devMode) setLastDebugInfo(messageId, info)
  }

  try {
    const conversation = store.getSessionMessages(sessionId).slice(0, -1)
    for await (const event of createProvider(config).sendMessage(conversation, [], config, signal)) {
      if (signal.aborted) break
      if (event.type === 'thinking_delta' || event.type === 'text_delta' || event.type === 'error')
        isEmpty = false
      switch (event.type) {
        case 'thinking_delta':
          thinkingSeen = true
          buffer.pushThinking(event.thinking)
          break
        case 'thinking_encrypted':
          store.setThinkingEncryptedContent(
            sessionId,
            messageId,
            event.thinkingEncryptedContent,
            event.thinkingEncryptedProvider,
          )
          break
        case 'text_delta':
          receiveText(event.text)
          break
        case 'message_end':
          buffer.flushNow()
          if (!thinkingDone) completeThinking()
          if (event.usage) {
            const contextTokens = event.usage.contextTokens ?? event.usage.inputTokens
            store.updateMessage(sessionId, messageId, { usage: { ...event.usage, contextTokens } })
          }
          break
        case 'request_debug':
          buffer.flushNow()
          keepDebugInfo(event.debugInfo)
          break
        case 'error':
          buffer.flushNow()
          console.error('[Chat Error]', event.error)
          toast.error('Chat Error', { description: event.error.message || 'Unknown error' })
          break
      }
    }
    if (isEmpty && !signal.aborted) throw new Error(explainFailure('', config))
  } catch (error) {
    buffer.flushNow()
    if (!signal.aborted) {
      const message =
        error instanceof ApiStreamError ? explainFailure(error.message, config) : errorMessage(error)
      console.error('[Chat Exception]', error)
      toast.error('Chat failed', { description: message })
      store.appendTextDelta(sessionId, messageId, `\n\n> **Error:** ${message}`)
      if (error instanceof ApiStreamError) keepDebugInfo(error.debugInfo)
    }
  } finally {
    buffer.flushNow()
    buffer.dispose()
    store.setStreamingMessageId(sessionId, null)
  }
}
