import type { Failed } from '#shared/answers.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { isKey } from '../base/is-key.ts'
import { en } from './en.ts'
import { texts } from './texts.ts'

/** Of the connection to a server itself, and not of what was asked for over it. */
export const isConnectionFailure = (code: string | undefined): code is SshFailureCode =>
  isKey(en.ssh.reason, code)

/** There are words for what happens often. Of all else, the host says in English what it is. */
export function connectionFailure({ error, code, words }: Failed): string | undefined {
  const reason = words?.reason
  if (isKey(en.ssh.explained, reason)) return texts.t(`explained.${reason}`, { ns: 'ssh', ...words })
  if (!isConnectionFailure(code)) return undefined
  return texts.t(`reason.${code}`, { ns: 'ssh', error: error.replace(/^Error: /, '') })
}
