/*
 * Turns a model's prices and context length into short display texts, giving undefined where
 * nothing is known so that the caller can leave the entry out.
 */
import type { TFunction } from 'i18next'
import type { ModelPrices } from '../../../base/api/usage.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'

type SettingsText = TFunction<'settings'>

/** Prices are in dollars for a million tokens. */
export function listPrices({ inputPrice, outputPrice }: ModelPrices): string | undefined {
  if (inputPrice === undefined && outputPrice === undefined) return undefined
  // One missing price still shows the other: 3 and undefined give "$3 → $?". A price of 0 counts
  // as known.
  return `$${inputPrice ?? '?'} → $${outputPrice ?? '?'}`
}

export function listCachePrices(
  { cacheCreationPrice, cacheHitPrice }: ModelPrices,
  t: SettingsText,
): string | undefined {
  // Missing prices become false and are filtered out, while a price of 0 stays as "$0".
  const prices = [
    cacheCreationPrice !== undefined && t('provider.cacheWrite', { price: `$${cacheCreationPrice}` }),
    cacheHitPrice !== undefined && t('provider.cacheRead', { price: `$${cacheHitPrice}` }),
  ].filter(Boolean)
  return prices.length > 0 ? t('provider.cachePrices', { prices: prices.join(' / ') }) : undefined
}

/**
 * Counts in units of 1024, rounded: 131072 gives 128 and 200000 gives 195.
 */
export const listContext = ({ contextLength }: ModelRecord, t: SettingsText) =>
  contextLength === undefined
    ? undefined
    : t('provider.contextSize', { size: Math.round(contextLength / 1024) })
