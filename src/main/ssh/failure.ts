import type { SshFailureCode } from '#shared/services/ssh.ts'

/** A failure of the connection itself, and not of what was asked for over it. */
export class ConnectionFailure extends Error {
  readonly code: SshFailureCode

  constructor(code: SshFailureCode, message: string, cause?: unknown) {
    super(message, { cause })
    this.name = 'Error'
    this.code = code
  }
}

export const isLost = (error: unknown) =>
  error instanceof ConnectionFailure && error.code === 'CONNECTION_LOST'

export const lostWhileRunning = () =>
  new ConnectionFailure(
    'CONNECTION_LOST',
    'The connection was lost. What was running may still run on the server.',
  )
