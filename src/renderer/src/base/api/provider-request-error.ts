import { readToldWait } from '#shared/told-wait.ts'
import type { ProviderFailure } from './provider.ts'

/** A failure within an answer has no HTTP status: this is the one that it would have in place of an answer. */
const STATUSES: [RegExp, number][] = [
  [/overloaded/, 529],
  [/rate_limit/, 429],
  [/authentication/, 401],
]

/** An error that the service reports within its answer. */
export class ProviderRequestError extends Error {
  override readonly name = 'ProviderRequestError'
  readonly errorType: string
  readonly status: number | undefined
  readonly retryAfterMs: number | undefined
  constructor({ type, message, status }: ProviderFailure) {
    super(message || 'Unknown API error')
    this.errorType = type
    this.status = status ?? STATUSES.find(([name]) => name.test(type))?.[1]
    this.retryAfterMs = readToldWait(message)
  }
}
