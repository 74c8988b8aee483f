/** What an answer has used, in dollars and in short texts. */
import type { TokenUsage } from './messages.ts'

/** Dollars per million tokens. */
export interface ModelPrices {
  inputPrice?: number
  outputPrice?: number
  cacheCreationPrice?: number
  cacheHitPrice?: number
}

/**
 * The usage of a stored answer as `calculateCost` takes it. After several requests, `contextTokens` is that of the last one,
 * and the others would cost nothing. It also holds what went into the cache, which has a price of its own.
 */
export function usageToPay({ contextTokens, ...usage }: TokenUsage): TokenUsage {
  const isOneRequest = contextTokens !== undefined && (usage.requestTimings?.length ?? 1) <= 1
  return isOneRequest ? { ...usage, contextTokens: contextTokens - (usage.cacheCreationTokens ?? 0) } : usage
}

/** In dollars; null for a model whose prices are not known. */
export function calculateCost(usage: TokenUsage, model: ModelPrices | null | undefined): number | null {
  if (model?.inputPrice === undefined || model.outputPrice === undefined) return null
  const { inputPrice, outputPrice, cacheHitPrice = 0.1 * inputPrice } = model
  const { cacheCreationPrice = 1.25 * inputPrice } = model
  const { cacheReadTokens = 0, cacheCreationTokens = 0 } = usage
  const uncached = Math.max(0, promptTokens(usage) - cacheReadTokens)
  return (
    (uncached * inputPrice +
      cacheReadTokens * cacheHitPrice +
      cacheCreationTokens * cacheCreationPrice +
      usage.outputTokens * outputPrice) /
    1_000_000
  )
}

/** Some providers count cached tokens as input and others beside it; more of them than input shows the latter. */
function promptTokens({ inputTokens = 0, cacheReadTokens = 0, contextTokens }: TokenUsage): number {
  if (contextTokens !== undefined) return contextTokens
  return cacheReadTokens > inputTokens ? inputTokens + cacheReadTokens : inputTokens
}

/** 999, 1.2k, 15k, 1.25M */
export function formatTokens(count: number): string {
  if (count < 1000) return String(count)
  if (count < 1_000_000) return `${round(count / 1000, count < 10_000 ? 1 : 0)}k`
  return `${round(count / 1_000_000, count < 10_000_000 ? 2 : 1)}M`
}

/** <$0.001, $0.004, $1.50 */
export function formatCost(dollars: number): string {
  if (dollars < 0.001) return '<$0.001'
  return `$${round(dollars, dollars < 0.01 ? 3 : 2)}`
}

/** `toFixed` alone would round the written value 1.15 down, since its nearest binary number lies below. */
function round(value: number, decimals: number): string {
  return (Math.round(Number(`${value}e${decimals}`)) / 10 ** decimals).toFixed(decimals)
}
