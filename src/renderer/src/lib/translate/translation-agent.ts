/**
 * An agent that writes the translation part by part and then corrects it. What counts is the buffer that its tools write
 * into; the conversation in which it does so can be given up once it has grown too long for the model.
 */
import { guessTokensOf } from '../../base/api/context.ts'
import { isTooLong } from '../../base/api/failure-kind.ts'
import type { CutOff } from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { findModel } from '../../stores/provider/choices.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import type { Languages } from '../../stores/translate/languages.ts'
import type { TranslationOutcome } from '../../stores/translate/outcome.ts'
import { fillOf } from '../agent/compression/context-compression.ts'
import type { AgentEvent } from '../agent/types.ts'
import { contextTokensOf } from '../agent/usage.ts'
import { type WorkResult, workUnseen } from '../agent/work-unseen.ts'
import {
  createTranslationBuffer,
  isLikelyCompletionStatus,
  type MayRead,
  type TranslationBuffer,
} from './buffer-tools.ts'
import { findGap } from './find-gap.ts'
import { buildAgentSystemPrompt, buildUserMessage, type TranslationTask } from './prompts.ts'

export interface AgentTranslation extends Languages {
  text: string
  config: ProviderConfig
  signal: AbortSignal
  /** Gets the whole translation as it stands, also while a part is still being written. */
  onText(text: string): void
  onEvent(event: AgentEvent): void
  mayRead: MayRead
  /** What there is of the translation already: only the rest is translated. */
  begun: string
}

/** Enough for a short text, with all its corrections. */
const LEAST_ROUNDS = 12
/** A long one needs as many more as it has parts, and models make small ones. */
const TOKENS_OF_ROUND = 1000
/** So much of the translation shows where to go on. */
const END_LENGTH = 1000

export async function runTranslationAgent(translation: AgentTranslation): Promise<TranslationOutcome> {
  const { text, config } = translation
  const buffer = createTranslationBuffer(translation.mayRead, translation.begun)
  const mostRounds = LEAST_ROUNDS + Math.ceil(guessTokensOf(text) / TOKENS_OF_ROUND)
  let rounds = 0
  let wasToldToGoOn = false
  for (let number = 1; ; number++) {
    const before = buffer.read()
    // Later on, only the end is still to come.
    const gap = number === 1 && before ? findGap(before, text) : undefined
    const task = { ...translation, number, end: before.slice(-END_LENGTH), gap }
    const work = await workOnTask(task, buffer, mostRounds - rounds)
    rounds += work.iterations
    const hasGoneOn = buffer.read() !== before && rounds < mostRounds
    if (work.isFull && hasGoneOn) continue
    if (work.reason === 'max_iterations' || (work.isFull && rounds >= mostRounds))
      return { how: 'tooManyRounds', count: rounds }
    const hasText = buffer.read().trim() !== ''
    if (work.isFull && !hasText) return { how: 'failed', reason: say('agentHasNoRoom') }
    if (work.error !== undefined && !work.isFull) return { how: 'failed', reason: work.error }
    if (hasText && !work.cutOff && !work.isFull) {
      const said = work.said.trim()
      const isDone = !said || said.includes('TRANSLATION_DONE') || isLikelyCompletionStatus(said)
      // It may ask whether to go on. Once, since some write all of it anew each time.
      if (!isDone && hasGoneOn && !wasToldToGoOn) {
        wasToldToGoOn = true
        continue
      }
      return { how: 'finished', model: config.model, ...(!isDone && { said }) }
    }
    // What was seen of a text that has never arrived is all there is.
    if (hasText || work.foreseen.trim())
      return { how: 'cutOff', reason: work.cutOff === 'filter' ? 'filter' : 'part' }
    return { how: 'failed', reason: say('agentWroteNothing') }
  }
}

const say = (key: 'agentHasNoRoom' | 'agentWroteNothing') => texts.t(`translatePage.${key}`, { ns: 'layout' })

interface TaskResult extends WorkResult {
  /** The conversation has no room for another round. */
  isFull: boolean
  /** Why the last answer has ended before its time. */
  cutOff: CutOff | undefined
  /** Its last words. */
  said: string
  /** What was seen of a text that has never reached the buffer. */
  foreseen: string
}

async function workOnTask(
  task: TranslationTask & AgentTranslation,
  buffer: TranslationBuffer,
  maxIterations: number,
): Promise<TaskResult> {
  const { config, signal, onText, onEvent } = task
  const contextLength = findModel(useProviderStore.getState(), config)?.contextLength
  const toolNames = new Map<string, string>()
  let tokens = 0
  let isFull = false
  let cutOff: CutOff | undefined
  let foreseen = ''
  let said = ''

  const hear = (event: AgentEvent) => {
    if (event.type === 'iteration_start') said = ''
    else if (event.type === 'text_delta') said += event.text
    else if (event.type === 'tool_use_streaming_start') toolNames.set(event.toolCallId, event.toolName)
    else if (event.type === 'tool_use_args_delta') {
      const tool = toolNames.get(event.toolCallId) ?? ''
      foreseen = buffer.foresee(tool, event.partialInput) ?? foreseen
      if (foreseen) onText(foreseen)
    } else if (event.type === 'tool_call_result' || event.type === 'attempt_failed') {
      // While nothing is there yet, the beginning of a text is better than none.
      if (buffer.read()) foreseen = ''
      onText(buffer.read() || foreseen)
    } else if (event.type === 'message_end') {
      cutOff = event.cutOff
      if (event.usage) tokens = contextTokensOf(event.usage) + event.usage.outputTokens
    } else if (event.type === 'iteration_end') {
      for (const { content } of event.toolResults)
        if (typeof content === 'string') tokens += guessTokensOf(content)
    } else if (event.type === 'error') isFull = isTooLong(event.error)
    onEvent(event)
  }
  const isOver = () => {
    isFull = fillOf(tokens, { contextLength }) === 'full'
    return isFull
  }

  const { registry } = buffer
  const result = await workUnseen({
    messages: [buildUserMessage(task)],
    config: {
      provider: { ...config, systemPrompt: buildAgentSystemPrompt(task) },
      tools: registry.getDefinitions(),
      registry,
      signal,
      maxIterations,
      isOver,
      // A summary of the source text could not be translated.
      contextCompression: undefined,
    },
    context: { signal, ipc: ipcClient },
    // The one tool that could do harm asks by itself.
    approve: async () => false,
    hear,
  })
  return { ...result, isFull, cutOff, said, foreseen }
}
