import type { Failed } from '#shared/answers.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { en } from './en.ts'
import { texts } from './texts.ts'

/** Of the connection to a server itself, and not of what was asked for over it. */
export const isConnectionFailure = (code: string | undefined): code is SshFailureCode =>
  code !== undefined && Object.hasOwn(en.ssh.reason, code)

/** The host's own words name the machine and the cause; other languages say before them what they are about. */
export function connectionFailure({ error, code }: Pick<Failed, 'error' | 'code'>): string | undefined {
  if (!isConnectionFailure(code)) return undefined
  return texts.t(`reason.${code}`, { ns: 'ssh', error: error.replace(/^Error: /, '') })
}
