/**
 * Keeps a long conversation within the model's context window. Cutting old tool results costs nothing; beyond that the
 * model sums up what was said before the latest rounds, and reads on from there.
 */
import { nanoid } from 'nanoid'
import { contextOf, findContextTokens, guessTokens } from '../../../base/api/context.ts'
import { holdsResults, restoreResults } from '../../../base/api/cut-results.ts'
import type { TokenUsage, UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import { partIntoRounds } from '../../../base/api/rounds.ts'
import { texts } from '../../../locales/texts.ts'
import { findModel } from '../../../stores/provider/choices.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import type { Compression, ContextLimits } from '../types.ts'
import { mergeUsage } from '../usage.ts'
import { serializeMessages, writeSummary } from './conversation-summary.ts'

/** How full the context of the model is. Undefined where the user wants no summaries. */
export function limitsOf(config: ProviderConfig, messages: UnifiedMessage[]): ContextLimits | undefined {
  if (!useSettingsStore.getState().contextCompressionEnabled) return undefined
  const contextLength = findModel(useProviderStore.getState(), config)?.contextLength
  const contextTokens = Math.max(findContextTokens(messages), guessTokens(contextOf(messages)))
  return { contextLength, contextTokens }
}

/** Old tool results are cut once the context is "filling", and the conversation is summed up once it is "full". */
export function fillOf(tokens: number, limits: ContextLimits | undefined): 'full' | 'filling' | undefined {
  const share = tokens / (limits?.contextLength || Number.POSITIVE_INFINITY)
  if (share >= 0.8) return 'full'
  return share >= 0.65 ? 'filling' : undefined
}

/** The conversation in rounds, and the index of the round before which its summary will stand. */
export interface CompressionPlan {
  rounds: UnifiedMessage[]
  index: number
}

interface CompressionOptions extends ContextLimits {
  signal: AbortSignal
  /** What the summary should dwell on. */
  focus?: string | undefined
  /** Called with the tokens of each request, also when no summary comes of it. */
  count?(usage: TokenUsage): void
}

/**
 * Finds out what to sum up. Undefined where a summary would free too little, as when instructions and tools fill most of the
 * context.
 */
export function planCompression(messages: UnifiedMessage[], contextTokens = 0): CompressionPlan | undefined {
  const rounds = partIntoRounds(messages).filter(({ role, content }) => role !== 'system' && content.length)
  const index = findPlace(rounds, contextTokens)
  return index ? { rounds, index } : undefined
}

/**
 * Sums up the first part of the conversation. Fails when any part of the summary does: nothing is replaced by half a
 * summary.
 */
export async function compressMessages(
  { rounds, index }: CompressionPlan,
  provider: ProviderConfig,
  { contextTokens: tokensBefore = 0, ...options }: CompressionOptions,
): Promise<Compression> {
  const before = contextOf(rounds)
  const summarized = restoreResults(contextOf(rounds.slice(0, index)))
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  const count = (used: TokenUsage) => {
    usage = mergeUsage(usage, used)
    options.count?.(used)
  }
  const text = await writeSummary(serializeMessages(summarized), provider, { ...options, count })
  const heading = texts.t('contextCompression.summaryHeading', { ns: 'agent', count: summarized.length })
  const summary: UnifiedMessage = {
    id: nanoid(),
    role: 'user',
    source: 'summary',
    content: [
      ...[heading, text].map((text) => ({ type: 'text' as const, text })),
      ...(options.remind?.() ?? []).map((text) => ({ type: 'reminder' as const, text })),
    ],
    createdAt: Date.now(),
  }
  const messages = rounds.toSpliced(index, 0, summary)
  const after = contextOf(messages)
  // The tokens of the prompt and the tools, which take the same room as before.
  const others = Math.max(0, tokensBefore - guessTokens(before))
  const contextTokens = Math.round(others + guessTokens(after))
  summary.usage = { ...usage, contextTokens }
  const counts = { originalCount: before.length, newCount: after.length }
  return { messages, summary, next: rounds[index] as UnifiedMessage, contextTokens, ...counts }
}

/**
 * The summary and what stays beside it may have at most this share of the conversation, or it would soon be too long again.
 */
const MOST_LEFT = 0.6
/** A summary has to free at least this share to be worth a request. */
const LEAST_GAIN = 0.1

/**
 * Finds the index of the round before which the summary goes; 0 when a summary would gain nothing. Mostly the last fifth of
 * the messages stays as it is, from four to ten of them.
 */
function findPlace(rounds: UnifiedMessage[], contextTokens: number): number {
  const total = guessTokens(contextOf(rounds))
  const lowest = rounds.findLastIndex(({ source }) => source === 'summary') + 1
  // The new summary is not written yet. To estimate its length, the last one stands in for it, which it will repeat.
  const summary = rounds[lowest - 1] ?? BLANK
  const countLeft = (index: number) => guessTokens(contextOf(rounds.toSpliced(index, 0, summary)))
  const kept = Math.min(10, Math.max(4, Math.floor((rounds.length - lowest) / 5)))
  const places = rounds.flatMap((round, index) => (index < lowest || holdsResults(round) ? [] : index))
  const earliest = places.findLast((index) => index <= rounds.length - kept) ?? lowest
  const latest = places.at(-1) ?? 0
  const place = places.find((index) => index >= earliest && countLeft(index) <= MOST_LEFT * total) ?? latest
  return total - countLeft(place) >= LEAST_GAIN * Math.max(total, contextTokens) ? place : 0
}

const BLANK: UnifiedMessage = { id: '', role: 'user', source: 'summary', content: '', createdAt: 0 }
