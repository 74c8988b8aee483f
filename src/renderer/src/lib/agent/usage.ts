import type { TokenUsage } from '../../base/api/messages.ts'
import type { AgentEvent } from './types.ts'

/** The tokens that an event reports: for an answer, or for a summary, also for one that has failed. */
export function usageOf(event: AgentEvent): TokenUsage | undefined {
  if (event.type === 'context_compressed') return event.summary.usage
  return event.type === 'message_end' || event.type === 'context_compression_failed' ? event.usage : undefined
}

/** Some services count what they had in their cache as input, others beside it. */
export function contextTokensOf(usage: TokenUsage): number {
  const { inputTokens, cacheReadTokens = 0, cacheCreationTokens = 0, contextTokens } = usage
  return contextTokens ?? inputTokens + cacheReadTokens + cacheCreationTokens
}

/** Adds one request to a run's total; the context is that of the last request. */
export function mergeUsage(total: TokenUsage, added: TokenUsage): TokenUsage {
  const merged = {
    ...total,
    inputTokens: total.inputTokens + added.inputTokens,
    outputTokens: total.outputTokens + added.outputTokens,
  }
  for (const count of ['cacheCreationTokens', 'cacheReadTokens', 'reasoningTokens'] as const)
    if (added[count]) merged[count] = (total[count] ?? 0) + added[count]
  return merged
}
