import type { ModelPrices } from '../../../lib/api/usage.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'

/** Prices are in dollars for a million tokens. */
export function listPrices({ inputPrice, outputPrice }: ModelPrices): string | undefined {
  if (inputPrice === undefined && outputPrice === undefined) return undefined
  return `$${inputPrice ?? '?'} → $${outputPrice ?? '?'}`
}

export function listCachePrices({ cacheCreationPrice, cacheHitPrice }: ModelPrices): string | undefined {
  const prices = [
    cacheCreationPrice !== undefined && `写 $${cacheCreationPrice}`,
    cacheHitPrice !== undefined && `读 $${cacheHitPrice}`,
  ].filter(Boolean)
  return prices.length > 0 ? `cache: ${prices.join(' / ')}` : undefined
}

export const listContext = ({ contextLength }: ModelRecord) =>
  contextLength === undefined ? undefined : `${Math.round(contextLength / 1024)}K context`
