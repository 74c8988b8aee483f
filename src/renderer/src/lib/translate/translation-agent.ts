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
  /** Called with the whole translation so far, also while a part is still being written. */
  onText(text: string): void
  onEvent(event: AgentEvent): void
  mayRead: MayRead
  /** The part that is translated already. Only the rest is still to do. */
  begun: string
}

/** Enough for a short text, with all its corrections. */
const LEAST_ROUNDS = 12
/** A long text gets one more round for each part of this size, since models write small parts. */
const TOKENS_OF_ROUND = 1000
/** So many characters from the end of the translation show the agent where to go on. */
const END_LENGTH = 1000

export async function runTranslationAgent(translation: AgentTranslation): Promise<TranslationOutcome> {
  const { text, config } = translation
  const buffer = createTranslationBuffer(translation.mayRead, translation.begun)
  const mostRounds = LEAST_ROUNDS + Math.ceil(guessTokensOf(text) / TOKENS_OF_ROUND)
  let rounds = 0
  let wasToldToGoOn = false
  for (let number = 1; ; number++) {
    const before = buffer.read()
    // Only an earlier translation, which the user continues, can have gaps in its middle. After the first task, only the end
    // is missing.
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
      // An agent that stops without saying that it is done may be asking whether to go on. It is told to only once, since
      // some then write everything anew.
      if (!isDone && hasGoneOn && !wasToldToGoOn) {
        wasToldToGoOn = true
        continue
      }
      return { how: 'finished', model: config.model, ...(!isDone && { said }) }
    }
    // The page also shows text that never reached the buffer, so there is a translation that broke off.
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
  /** The agent's last words. */
  said: string
  /** The beginning of a text that the page shows, though it never reached the buffer. */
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
      // While the buffer is empty, the beginning of a text that has not reached it stays on the screen.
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
      // The conversation is never summed up, since a summary of the source text could not be translated.
      contextCompression: undefined,
    },
    context: { signal, ipc: ipcClient },
    // No call is approved here: `FileRead`, the one tool that could do harm, asks the user by itself.
    approve: async () => false,
    hear,
  })
  return { ...result, isFull, cutOff, said, foreseen }
}
