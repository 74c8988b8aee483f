import type { Failed } from '#shared/answers.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { en } from '../../locales/en.ts'
import { texts } from '../../locales/texts.ts'

/** Of the connection itself, and not of what was asked for over it. */
export const isConnectionFailure = (code: string | undefined): code is SshFailureCode =>
  code !== undefined && Object.hasOwn(en.ssh.reason, code)

/** The host's own words name the machine and the cause; other languages say before them what they are about. */
export function explainFailure({ error: said, code }: Pick<Failed, 'error' | 'code'>): string {
  const error = said.replace(/^Error: /, '')
  return isConnectionFailure(code) ? texts.t(`reason.${code}`, { ns: 'ssh', error }) : error
}
