/**
 * Writes what an agent run reports into the stores. All rounds of a run fill one message; the results of each round
 * follow it as messages of their own. The host answers in order, so what is stored before a call reaches the disk as
 * that begins, and nobody has to wait for it.
 */
import { markCut } from '../../base/api/cut-results.ts'
import {
  blocksOf,
  type ContentBlock,
  type TokenUsage,
  textsOf,
  type UnifiedMessage,
} from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { drawCalmly } from '../../stores/calm-store.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { hasTeamAtWork, useTeamStore } from '../../stores/team-store.ts'
import { tellWaiting } from '../../stores/waiting-store.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { tellCompressed, tellNotCompressed } from './compression/notices.ts'
import { EmptyAnswerError, explainRetry } from './explain-failure.ts'
import { waitForFirstWord } from './first-word.ts'
import { growAnswer, isEmpty, startAnswer } from './growing-answer.ts'
import { endOpenCalls } from './open-calls.ts'
import { removeReplaced } from './replaced-messages.ts'
import { countUsage } from './request-usage.ts'
import { keepRoundResults } from './round-results.ts'
import type { Run } from './runs.ts'
import { keepDebugInfo, tellFailure } from './tell-failure.ts'
import { tellLeftOut } from './tell-left-out.ts'
import { toolRegistry } from './tool-registry.ts'
import { type AgentEvent, isBeginning } from './types.ts'

export interface RunRecorder {
  record(event: AgentEvent): void
  addUsage(usage: TokenUsage): void
  /** Says below the answer what went wrong and what to do. */
  fail(title: string, error: unknown): void
}

interface RecorderOptions {
  /** The `source` of a summary that is written because the conversation has grown too long during the run. */
  summarySource?: UnifiedMessage['source']
  /** An answer without a word is no failure. */
  mayBeSilent?: boolean
}

export function createRunRecorder(
  run: Run,
  firstId: string,
  config: ProviderConfig,
  { summarySource = 'summary', mayBeSilent = false }: RecorderOptions = {},
): RunRecorder {
  const { sessionId, signal } = run
  const chat = useChatStore.getState()
  const agent = useAgentStore.getState()
  const readAnswer = (id: string) => {
    const message = chat.getSessionMessages(sessionId).findLast((message) => message.id === id)
    return startAnswer(message ?? { id, role: 'assistant', content: '', createdAt: Date.now() })
  }
  let answer = readAnswer(firstId)
  const writer = createAnswerWriter(() => {
    const { id, content } = answer.message
    chat.growMessage(sessionId, id, (message) => ({ ...message, content }))
  })
  const results = keepRoundResults(sessionId)
  const usage = countUsage((usage) => chat.updateMessage(sessionId, answer.message.id, { usage }))
  let endWaiting: (() => void) | undefined
  let hasToldFailure = false

  run.whenEnded(() => {
    writer.flush()
    // The `loop_end` of a stopped run is not recorded, so its duration is counted here.
    if (signal.aborted) usage.end()
    results.add(...endOpenCalls(sessionId, answer.message.id, signal.aborted))
  })

  const fail = (title: string, error: unknown) => {
    writer.flush()
    if (!signal.aborted) tellFailure({ sessionId, messageId: answer.message.id, config }, title, error)
  }

  const record = (event: AgentEvent): void => {
    endWaiting?.()
    endWaiting = undefined
    const { id: answerId } = answer.message
    if (isBeginning(event) && !answer.message.content.length) removeReplaced(sessionId, answerId)
    const grown = growAnswer(answer, event)
    const hasGrown = grown.message !== answer.message
    answer = grown
    if (hasGrown && /^(text|thinking)_delta$/.test(event.type)) writer.writeSoon()
    else if (hasGrown) writer.writeNow()
    switch (event.type) {
      case 'tool_use_streaming_start': {
        const call = { id: event.toolCallId, name: event.toolName, input: {} }
        agent.addToolCall(sessionId, { ...call, status: 'streaming' })
        break
      }
      case 'tool_use_args_delta':
        agent.updateToolCall(sessionId, event.toolCallId, { input: event.partialInput })
        break
      case 'tool_use_generated': {
        const { id, input } = event.toolUseBlock
        agent.updateToolCall(sessionId, id, { input, status: 'waiting' })
        break
      }
      case 'tool_call_start':
        void chat.whenStored(sessionId)
        agent.addToolCall(sessionId, event.toolCall)
        break
      case 'tool_call_result': {
        const { id, status, output, failure, completedAt } = event.toolCall
        agent.updateToolCall(sessionId, id, {
          status,
          ...(output !== undefined && { output }),
          ...(failure && { failure }),
          ...(completedAt !== undefined && { completedAt }),
        })
        if (event.result) results.add(event.result)
        break
      }
      case 'iteration_end':
        results.beginRound()
        break
      case 'message_end':
        usage.addRequest(event.usage, event.timing)
        break
      case 'request_debug':
        keepDebugInfo(answerId, event.debugInfo)
        endWaiting = waitForFirstWord(run, config)
        break
      case 'attempt_failed':
        writer.flush()
        endOpenCalls(sessionId, answerId, false)
        if (event.retryAt)
          endWaiting = tellWaiting(run, { ...explainRetry(event.error, config), until: event.retryAt })
        break
      case 'context_compression_start':
        endWaiting = tellWaiting(run, { text: 'summary' })
        break
      case 'context_compressed': {
        writer.flush()
        chat.addSummary(sessionId, { ...event.summary, source: summarySource }, event.next)
        // The summary may stand in the middle of the answer, which then goes on in its last part.
        const part = chat.getSessionMessages(sessionId).findLast(({ role }) => role === 'assistant')
        answer = readAnswer(part?.id ?? answerId)
        chat.setStreamingMessageId(sessionId, answer.message.id)
        tellCompressed(event)
        break
      }
      case 'results_cut':
        markCutResults(sessionId, event.message)
        break
      case 'context_compression_failed':
        usage.add(event.usage)
        if (!hasToldFailure) tellNotCompressed(event.error, config)
        hasToldFailure = true
        break
      case 'error':
        fail('Agent Error', event.error)
        break
      case 'loop_end':
        writer.flush()
        if (event.reason === 'completed' && answer.cutOff)
          chat.addCutOff(sessionId, answerId, answer.cutOff, answer.explanation)
        else if (event.reason === 'completed' && isEmpty(answer) && !mayBeSilent)
          fail('Agent Error', new EmptyAnswerError())
        else if (event.reason === 'completed' && !mayBeSilent && !hasAnswered(sessionId))
          chat.addCutOff(sessionId, answerId, 'silent')
        else if (event.reason === 'max_iterations') chat.addCutOff(sessionId, answerId, 'rounds')
        usage.end()
        break
      case 'left_out':
        tellLeftOut(event, config)
        break
      case 'thinking_delta':
      case 'thinking_sealed':
      case 'text_start':
      case 'text_delta':
      case 'iteration_start':
      case 'loop_start':
      // Nothing to record: `requestApproval` shows the call to the user.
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

/**
 * Whether the user or the chat gets an answer: a text, something that a tool has handed over, or the report of a team that
 * is still at work.
 */
function hasAnswered(sessionId: string): boolean {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  const answers = messages.slice(messages.findLastIndex(isQuestion) + 1)
  const blocks = answers.flatMap(blocksOf)
  const failed = blocks.flatMap((block) =>
    block.type === 'tool_result' && block.isError ? block.toolUseId : [],
  )
  const handsOver = (block: ContentBlock) => {
    if (block.type !== 'tool_use' || failed.includes(block.id)) return false
    const { answersUser, speaksInChat } = toolRegistry.get(block.name) ?? {}
    return answersUser || speaksInChat
  }
  const hasText = ({ role, content }: UnifiedMessage) =>
    role === 'assistant' && textsOf(content).some((text) => text.trim())
  return answers.some(hasText) || blocks.some(handsOver) || hasTeamAtWork(useTeamStore.getState(), sessionId)
}

/** Marks the stored message as well, since the run has its own copy of each. */
function markCutResults(sessionId: string, marked: UnifiedMessage): void {
  const { getSessionMessages, updateMessage } = useChatStore.getState()
  const [result] = blocksOf(marked)
  const isSame = (block: ContentBlock) =>
    block.type === 'tool_result' && result?.type === 'tool_result' && block.toolUseId === result.toolUseId
  const stored = getSessionMessages(sessionId).findLast((message) => blocksOf(message).some(isSame))
  if (stored) updateMessage(sessionId, stored.id, { content: markCut(stored).content })
}
