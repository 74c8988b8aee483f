/**
 * Writes what an agent run reports into the stores. All rounds of a run fill one message; the results of each round
 * follow it as messages of their own. The host answers in order, so what is sent to it before a call or a request is
 * on disk before that begins, and nobody has to wait for it.
 */
import { toast } from 'sonner'
import type { enNotices } from '../../locales/en/notices.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { drawCalmly } from '../../stores/calm-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import type { RequestTiming, TokenUsage } from '../api/messages.ts'
import type { ProviderConfig, RequestDebugInfo } from '../api/provider.ts'
import { setLastDebugInfo } from '../api/request-debug.ts'
import { ApiStreamError } from '../api/stream-request.ts'
import { toResultMessage } from './agent-loop.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { EmptyAnswerError, explainFailure } from './explain-failure.ts'
import { getPendingSessionMessages } from './pending-messages.ts'
import { type Run, stopRun } from './runs.ts'
import type { AgentEvent, ToolCallResult } from './types.ts'
import { contextTokensOf, mergeUsage } from './usage.ts'

export interface RunRecorder {
  record(event: AgentEvent): void
  addUsage(usage: TokenUsage): void
  /** Says below the answer what went wrong and what to do. */
  fail(title: string, error: unknown): void
}

export function createRunRecorder(run: Run, answerId: string, config: ProviderConfig): RunRecorder {
  const { sessionId, signal } = run
  const chat = useChatStore.getState()
  const agent = useAgentStore.getState()
  const writer = createAnswerWriter(sessionId, answerId)
  const startedAt = performance.now()
  const timings: RequestTiming[] = []
  let isTimed = false
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  let isEmpty = true
  /** Of the round under way: they are stored at its end. */
  let results: ToolCallResult[] = []

  run.whenEnded(() => {
    writer.flush()
    closeToolCalls(sessionId)
    // The conversation may be gone or cleared.
    const isKept = chat.getSessionMessages(sessionId).some(({ id }) => id === answerId)
    // What the calls before a stop have done stays done, and the next turn has to know it.
    if (results.length && isKept) chat.addMessage(sessionId, toResultMessage(results))
  })

  const setUsage = (next: TokenUsage) => {
    usage = next
    chat.updateMessage(sessionId, answerId, { usage })
  }
  const keepDebugInfo = (info: RequestDebugInfo) => {
    if (useSettingsStore.getState().devMode) setLastDebugInfo(answerId, info)
  }
  const fail = (title: string, error: unknown) => {
    writer.flush()
    if (signal.aborted) return
    const sentence = explainFailure(error, config)
    console.error(`[${title}]`, error)
    toast.error(texts.t('answerFailed', { ns: 'notices' }), { description: sentence })
    chat.appendTextDelta(sessionId, answerId, `\n\n> **Error:** ${sentence}`)
    if (error instanceof ApiStreamError) keepDebugInfo(error.debugInfo)
  }

  const record = (event: AgentEvent): void => {
    if (/^(text|thinking|tool_use)_/.test(event.type)) isEmpty = false
    switch (event.type) {
      case 'thinking_delta':
        writer.think(event.thinking)
        break
      case 'thinking_encrypted':
        writer.flush()
        chat.setThinkingEncryptedContent(
          sessionId,
          answerId,
          event.thinkingEncryptedContent,
          event.thinkingEncryptedProvider,
        )
        break
      case 'text_delta':
        writer.say(event.text)
        break
      case 'tool_use_streaming_start': {
        const call = { id: event.toolCallId, name: event.toolName, input: {} }
        writer.flush()
        writer.endThinking()
        chat.appendToolUse(sessionId, answerId, { type: 'tool_use', ...call })
        agent.addToolCall(sessionId, { ...call, status: 'streaming' })
        break
      }
      case 'tool_use_args_delta':
        chat.updateToolUseInput(sessionId, answerId, event.toolCallId, event.partialInput)
        agent.updateToolCall(sessionId, event.toolCallId, { input: event.partialInput })
        break
      case 'tool_use_generated': {
        const { id, input } = event.toolUseBlock
        chat.updateToolUseInput(sessionId, answerId, id, input)
        agent.updateToolCall(sessionId, id, { input })
        break
      }
      case 'tool_call_start':
        void chat.whenStored(sessionId)
        agent.addToolCall(sessionId, event.toolCall)
        break
      case 'tool_call_result': {
        const { id, status, output, error, completedAt } = event.toolCall
        if (output !== undefined) results.push({ toolUseId: id, content: output })
        agent.updateToolCall(sessionId, id, {
          status,
          ...(output !== undefined && { output }),
          ...(error !== undefined && { error }),
          ...(completedAt !== undefined && { completedAt }),
        })
        break
      }
      case 'iteration_end':
        writer.beginRound()
        chat.addMessage(sessionId, toResultMessage(event.toolResults))
        results = []
        // What the user has written meanwhile comes before anything else that the model had in mind.
        if (getPendingSessionMessages(sessionId).length) stopRun(sessionId)
        break
      case 'message_end':
        writer.flush()
        writer.endThinking()
        if (event.timing) {
          // Some services tell the end of an answer and its usage apart: it is still one request.
          timings.splice(isTimed ? -1 : timings.length, 1, event.timing)
          isTimed = true
        }
        if (event.usage || event.timing) {
          const merged = event.usage
            ? { ...mergeUsage(usage, event.usage), contextTokens: contextTokensOf(event.usage) }
            : usage
          setUsage({ ...merged, ...(event.timing && { requestTimings: [...timings] }) })
        }
        break
      case 'request_debug':
        // What an attempt before this one had begun to write is never run.
        closeToolCalls(sessionId)
        keepDebugInfo(event.debugInfo)
        break
      case 'context_compression_start':
        toast.info(compressionText('began'), { description: compressionText('beganDescription') })
        break
      case 'context_compressed':
        tellCompressed(event)
        break
      case 'error':
        fail('Agent Error', event.error)
        break
      case 'loop_end':
        writer.flush()
        if (isEmpty && event.reason === 'completed') fail('Agent Error', new EmptyAnswerError())
        setUsage({ ...usage, totalDurationMs: Math.round(performance.now() - startedAt) })
        break
      case 'iteration_start':
        isTimed = false
        break
      case 'loop_start':
      // The approval itself puts the call before the user.
      case 'tool_call_approval_needed':
        break
      default:
        event satisfies never
    }
  }

  return {
    record: (event) => drawCalmly(() => record(event)),
    fail,
    addUsage: (added) => setUsage(mergeUsage(usage, added)),
  }
}

export const compressionText = (
  key: keyof typeof enNotices.compression,
  values?: Record<string, number>,
): string => texts.t(`compression.${key}`, { ns: 'notices', ...values })

export function tellCompressed({
  originalCount,
  newCount,
}: {
  originalCount: number
  newCount: number
}): void {
  const description = compressionText('doneDescription', { from: originalCount, to: newCount })
  toast.success(compressionText('done'), { description })
}

/** A card must not wait for a call whose run is over. Teammates and sub-agents see to their own. */
function closeToolCalls(sessionId: string): void {
  const { sessionToolCallsCache, updateToolCall } = useAgentStore.getState()
  for (const { id, status, askedBy } of sessionToolCallsCache[sessionId]?.executed ?? []) {
    if (askedBy || (status !== 'streaming' && status !== 'running')) continue
    const error = status === 'streaming' ? 'Tool call stream ended before execution' : 'Aborted'
    updateToolCall(sessionId, id, { status: 'error', error, completedAt: Date.now() })
  }
}
