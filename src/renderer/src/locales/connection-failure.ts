import type { Failed } from '#shared/answers.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { isKey } from '../base/is-key.ts'
import { en } from './en.ts'
import { texts } from './texts.ts'

/** Whether the connection to a server failed, as opposed to what was requested over it. */
export const isConnectionFailure = (code: string | undefined): code is SshFailureCode =>
  isKey(en.ssh.reason, code)

/**
 * Why a connection failed, in the user's language for what happens often. For all else, the host's English words stand in
 * the text.
 */
export function connectionFailure({ error, code, words }: Failed): string | undefined {
  const reason = words?.reason
  if (isKey(en.ssh.explained, reason)) return texts.t(`explained.${reason}`, { ns: 'ssh', ...words })
  if (!isConnectionFailure(code)) return undefined
  return texts.t(`reason.${code}`, { ns: 'ssh', error: error.replace(/^Error: /, '') })
}
