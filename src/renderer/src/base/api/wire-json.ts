/** Reads what a model server sends, which may be cut short or shaped otherwise than its format promises. */
import type { ProviderFailure } from './provider.ts'

export type JsonObject = Record<string, unknown>

export function parseObject(text: string): JsonObject | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isObject(value) ? value : undefined
  } catch {
    return undefined
  }
}

export const objectOf = (value: unknown): JsonObject => (isObject(value) ? value : {})
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
export const countOf = (value: unknown): number => (typeof value === 'number' ? value : 0)

/** Joins a text that may come in parts. */
export const joinTexts = (value: unknown): string =>
  textOf(value) ??
  listOf(value)
    .map((part) => textOf(part) ?? textOf(objectOf(part).text) ?? '')
    .join('')

/**
 * Reads a failure that comes within an answer. Only the failure itself is looked at: beside it may stand all that was asked,
 * with words such as "timeout" of its own.
 */
export function readError(given: unknown): ProviderFailure {
  const { type, code, message } = objectOf(given)
  const known = [type, code].find((name) => textOf(name) && name !== 'error')
  return {
    type: textOf(known) ?? 'api_error',
    message: readRelayed(given) || (textOf(message) ?? textOf(given) ?? JSON.stringify(given)),
    ...(countOf(code) >= 400 && countOf(code) < 600 && { status: countOf(code) }),
  }
}

/** What the service behind a relay has answered. The relay itself says of it only that it was a failure. */
export function readRelayed(error: unknown): string | undefined {
  const { raw } = objectOf(objectOf(error).metadata)
  return isObject(raw) ? JSON.stringify(raw) : textOf(raw)?.trim()
}

/** A count that was not reported, or reported as 0, is left out of a usage. */
export function countsAboveZero<Name extends string>(
  counts: Record<Name, unknown>,
): Partial<Record<Name, number>> {
  const present = Object.entries(counts).filter(([, count]) => countOf(count) > 0)
  return Object.fromEntries(present) as Partial<Record<Name, number>>
}

export function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
