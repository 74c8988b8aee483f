/**
 * Writes what an agent run reports into the stores. All rounds of a run fill one message; the results of each round
 * follow it as messages of their own. The host answers in order, so what is stored before a call reaches the disk as
 * that begins, and nobody has to wait for it.
 */
import type { CutOff, TokenUsage, UnifiedMessage } from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { drawCalmly } from '../../stores/calm-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { tellWaiting } from '../../stores/waiting-store.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { tellCompressed } from './compression/notices.ts'
import { EmptyAnswerError, explainRetry } from './explain-failure.ts'
import { waitForFirstWord } from './first-word.ts'
import { endOpenCalls } from './open-calls.ts'
import { beginAnswer } from './replaced-messages.ts'
import { countUsage } from './request-usage.ts'
import { keepRoundResults } from './round-results.ts'
import type { Run } from './runs.ts'
import { keepDebugInfo, tellFailure } from './tell-failure.ts'
import { type AgentEvent, isBeginning } from './types.ts'

export interface RunRecorder {
  record(event: AgentEvent): void
  addUsage(usage: TokenUsage): void
  /** Says below the answer what went wrong and what to do. */
  fail(title: string, error: unknown): void
}

export function createRunRecorder(
  run: Run,
  firstId: string,
  config: ProviderConfig,
  /** Of a conversation that grows too long meanwhile. */
  summarySource: UnifiedMessage['source'] = 'summary',
): RunRecorder {
  const { sessionId, signal } = run
  const chat = useChatStore.getState()
  const agent = useAgentStore.getState()
  let answerId = firstId
  let writer = createAnswerWriter(sessionId, answerId)
  const results = keepRoundResults(sessionId)
  const usage = countUsage((usage) => chat.updateMessage(sessionId, answerId, { usage }))
  let isEmpty = true
  let cutOff: CutOff | undefined
  /** What the answer held when the round began, for the next attempt to go on from when one breaks off. */
  let beforeRound: UnifiedMessage['content'] = ''
  let hasBrokenOff = false
  let endWaiting: (() => void) | undefined

  run.whenEnded(() => {
    writer.flush()
    results.add(...endOpenCalls(sessionId, answerId, signal.aborted))
  })

  const readContent = () =>
    chat.getSessionMessages(sessionId).findLast(({ id }) => id === answerId)?.content ?? ''
  const fail = (title: string, error: unknown) => {
    writer.flush()
    if (!signal.aborted) tellFailure({ sessionId, messageId: answerId, config }, title, error)
  }

  const record = (event: AgentEvent): void => {
    endWaiting?.()
    endWaiting = undefined
    if (isBeginning(event)) beginAnswer(sessionId, answerId)
    if (hasBrokenOff && isBeginning(event)) {
      hasBrokenOff = false
      chat.updateMessage(sessionId, answerId, { content: beforeRound })
    }
    // A thought alone tells the user nothing.
    if (/^(text|tool_use)_/.test(event.type)) isEmpty = false
    switch (event.type) {
      case 'thinking_delta':
        writer.think(event.thinking)
        break
      case 'thinking_sealed':
        writer.flush()
        chat.sealThinking(sessionId, answerId, event.seal)
        break
      case 'text_delta':
        writer.say(event.text)
        break
      case 'tool_use_streaming_start': {
        const call = { id: event.toolCallId, name: event.toolName, input: {} }
        writer.flush()
        writer.endThinking()
        chat.appendToolUse(sessionId, answerId, { type: 'tool_use', ...call, notBegun: true })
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
        agent.updateToolCall(sessionId, id, { input, status: 'waiting' })
        break
      }
      case 'tool_call_start':
        chat.beginToolUse(sessionId, answerId, event.toolCall.id)
        void chat.whenStored(sessionId)
        agent.addToolCall(sessionId, event.toolCall)
        break
      case 'tool_call_result': {
        const { id, status, output, error, completedAt } = event.toolCall
        agent.updateToolCall(sessionId, id, {
          status,
          ...(output !== undefined && { output }),
          ...(error !== undefined && { error }),
          ...(completedAt !== undefined && { completedAt }),
        })
        if (event.result) results.add(event.result)
        break
      }
      case 'iteration_end':
        writer.beginRound()
        results.beginRound()
        break
      case 'message_end':
        writer.flush()
        writer.endThinking()
        cutOff = event.cutOff
        usage.addRequest(event.usage, event.timing)
        break
      case 'request_debug':
        keepDebugInfo(answerId, event.debugInfo)
        endWaiting = waitForFirstWord(run, config)
        break
      case 'attempt_failed':
        writer.endThinking()
        writer.beginRound()
        endOpenCalls(sessionId, answerId, false)
        hasBrokenOff = true
        if (event.retryAt)
          endWaiting = tellWaiting(run, { ...explainRetry(event.error, config), until: event.retryAt })
        isEmpty = !beforeRound
        break
      case 'context_compression_start':
        endWaiting = tellWaiting(run, { text: 'summary' })
        break
      case 'context_compressed':
        chat.addSummary(sessionId, { ...event.summary, source: summarySource }, event.next)
        // It may have parted the answer, which goes on in its last part.
        answerId =
          chat.getSessionMessages(sessionId).findLast(({ role }) => role === 'assistant')?.id ?? answerId
        chat.setStreamingMessageId(sessionId, answerId)
        writer = createAnswerWriter(sessionId, answerId)
        tellCompressed(event)
        beforeRound = readContent()
        break
      case 'error':
        fail('Agent Error', event.error)
        break
      case 'loop_end':
        writer.flush()
        if (event.reason === 'completed' && cutOff) chat.addCutOff(sessionId, answerId, cutOff)
        else if (event.reason === 'completed' && isEmpty) fail('Agent Error', new EmptyAnswerError())
        else if (event.reason === 'max_iterations') chat.addCutOff(sessionId, answerId, 'rounds')
        usage.end()
        break
      case 'iteration_start':
        beforeRound = readContent()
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
    addUsage: usage.add,
  }
}
