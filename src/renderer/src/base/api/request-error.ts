import type { ExchangeWords } from '#shared/services/api-proxy.ts'

/** A request that did not bring what it was made for. */
export class RequestError extends Error {
  override readonly name: string = 'RequestError'
  /**
   * With a status, the server has answered, and the message is the service's own. Without it, the message tells what
   * happened on the way.
   */
  readonly status: number | undefined
  /** How long a busy service wants to be left alone. */
  readonly retryAfterMs: number | undefined
  /** Why the request or its answer did not get through. */
  readonly words: ExchangeWords | undefined
  constructor(message: string, status?: number, retryAfterMs?: number, words?: ExchangeWords) {
    super(message)
    this.status = status
    this.retryAfterMs = retryAfterMs
    this.words = words
  }
}

/** The error for a server that has not answered. */
export const unanswered = ({ error, words }: { error: string; words: ExchangeWords }) =>
  new RequestError(error, undefined, undefined, words)

/** What is known of a failed request, wherever that was noticed. */
export interface Failure {
  message: string
  status?: number | undefined
  retryAfterMs?: number | undefined
  words?: ExchangeWords | undefined
  /** What the service calls a failure that came within an answer. */
  errorType?: string
}

/** Something in the request itself is wrong. */
export const isBadRequest = ({ status }: Failure) => status === 400 || status === 422
