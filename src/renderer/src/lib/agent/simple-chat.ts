/** One request without tools: the answer of a session in mode "chat". */

import type { CutOff } from '../../base/api/messages.ts'
import type { ProviderConfig, StreamEvent } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { createProvider } from '../../base/api/registry.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { EmptyAnswerError } from './explain-failure.ts'
import { waitForFirstWord } from './first-word.ts'
import { beginAnswer, readConversation } from './replaced-messages.ts'
import type { Run } from './runs.ts'
import { keepDebugInfo, tellFailure } from './tell-failure.ts'
import { contextTokensOf } from './usage.ts'

/** Fills the empty assistant message that ends the session. */
export async function runSimpleChat(run: Run, messageId: string, config: ProviderConfig): Promise<void> {
  const { sessionId, signal } = run
  const store = useChatStore.getState()
  const writer = createAnswerWriter(sessionId, messageId)
  let isEmpty = true
  let endWaiting: (() => void) | undefined
  let cutOff: CutOff | undefined
  let reported: ProviderRequestError | undefined

  const fail = (title: string, error: unknown) => tellFailure({ sessionId, messageId, config }, title, error)
  const receive = (event: StreamEvent) => {
    endWaiting?.()
    endWaiting = undefined
    switch (event.type) {
      case 'thinking_delta':
        beginAnswer(sessionId, messageId)
        return writer.think(event.thinking)
      case 'thinking_sealed':
        beginAnswer(sessionId, messageId)
        writer.flush()
        return store.sealThinking(sessionId, messageId, event.seal)
      case 'text_delta':
        isEmpty = false
        beginAnswer(sessionId, messageId)
        return writer.say(event.text)
      case 'message_end': {
        writer.flush()
        writer.endThinking()
        const { usage } = event
        cutOff = event.cutOff
        if (!usage) return
        const contextTokens = contextTokensOf(usage)
        return store.updateMessage(sessionId, messageId, { usage: { ...usage, contextTokens } })
      }
      case 'request_debug':
        endWaiting = waitForFirstWord(run, config)
        return keepDebugInfo(messageId, event.debugInfo)
      case 'error':
        reported ??= new ProviderRequestError(event.error)
    }
  }

  try {
    const conversation = readConversation(sessionId, messageId)
    for await (const event of createProvider(config).sendMessage(conversation, [], config, signal)) {
      if (signal.aborted) break
      receive(event)
    }
    writer.flush()
    if (signal.aborted) return
    if (reported) fail('Chat Error', reported)
    else if (cutOff) store.addCutOff(sessionId, messageId, cutOff)
    else if (isEmpty) throw new EmptyAnswerError()
  } catch (error) {
    writer.flush()
    if (signal.aborted) return
    fail('Chat failed', error)
  }
}
