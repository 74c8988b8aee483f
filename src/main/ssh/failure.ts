import type { FailureWords } from '#shared/answers.ts'
import type { SshFailureCode, SshFailureReason } from '#shared/services/ssh.ts'

export type Words = FailureWords & { reason: SshFailureReason }

/** A failure of the connection itself, and not of what was asked for over it. */
export class ConnectionFailure extends Error {
  readonly code: SshFailureCode
  readonly words: Words | undefined

  constructor(code: SshFailureCode, message: string, words?: Words, cause?: unknown) {
    super(message, { cause })
    this.name = 'Error'
    this.code = code
    this.words = words
  }
}

export const isLost = (error: unknown) =>
  error instanceof ConnectionFailure && error.code === 'CONNECTION_LOST'

/** Work that began at one address must not go on at another one. */
export function leadsElsewhere(before: string, now: string): ConnectionFailure {
  const reason = `This began at ${before}, and its connection leads elsewhere by now: to ${now}. Nothing was done there.`
  return new ConnectionFailure('LEADS_ELSEWHERE', reason, { reason: 'leadsElsewhere', before, now })
}

export const lostWhileRunning = () =>
  new ConnectionFailure(
    'CONNECTION_LOST',
    'The connection was lost. What was running may still run on the server.',
  )
