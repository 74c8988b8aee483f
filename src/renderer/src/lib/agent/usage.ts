import type { TokenUsage } from '../api/messages.ts'

/** Some services count what they had in their cache as input, others beside it. */
export function contextTokensOf(usage: TokenUsage): number {
  const { inputTokens, cacheReadTokens = 0, cacheCreationTokens = 0, contextTokens } = usage
  return contextTokens ?? inputTokens + cacheReadTokens + cacheCreationTokens
}
