import type { Failed } from '#shared/answers.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { en } from '../../locales/en.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'
import { folderFailure } from '../dialogs/folder-failure.ts'

/** Of the connection itself, and not of what was asked for over it. */
export const isConnectionFailure = (code: string | undefined): code is SshFailureCode =>
  code !== undefined && Object.hasOwn(en.ssh.reason, code)

type Failure = Pick<Failed, 'error' | 'code'>

export const explainFailure = (failure: Failure): string => explainConnection(failure) ?? fileFailure(failure)

/** Why a folder there cannot be looked into. */
export const explainFolder = (failure: Failure): string =>
  explainConnection(failure) ?? folderFailure(failure)

/** The host's own words name the machine and the cause; other languages say before them what they are about. */
function explainConnection({ error, code }: Failure): string | undefined {
  if (!isConnectionFailure(code)) return undefined
  return texts.t(`reason.${code}`, { ns: 'ssh', error: error.replace(/^Error: /, '') })
}
