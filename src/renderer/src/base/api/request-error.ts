import type { ExchangeWords } from '#shared/services/api-proxy.ts'

/** A request that did not bring what it was made for. */
export class RequestError extends Error {
  override readonly name: string = 'RequestError'
  /** Who has one was answered, and the message is the service's own. Without it, the message tells what happened on the way. */
  readonly status: number | undefined
  /** What a busy service has asked for. */
  readonly retryAfterMs: number | undefined
  /** What has happened on the way. */
  readonly words: ExchangeWords | undefined
  constructor(message: string, status?: number, retryAfterMs?: number, words?: ExchangeWords) {
    super(message)
    this.status = status
    this.retryAfterMs = retryAfterMs
    this.words = words
  }
}

/** Of a server that has not answered. */
export const unanswered = ({ error, words }: { error: string; words: ExchangeWords }) =>
  new RequestError(error, undefined, undefined, words)

/** What there is to know of one, wherever it was noticed. */
export interface Failure {
  message: string
  status?: number | undefined
  retryAfterMs?: number | undefined
  words?: ExchangeWords | undefined
  /** Of one that came within an answer: what its service calls it. */
  errorType?: string
}

/** Something in the request itself is wrong. */
export const isBadRequest = ({ status }: Failure) => status === 400 || status === 422
