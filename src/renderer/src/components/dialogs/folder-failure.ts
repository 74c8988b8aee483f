import type { Failed } from '#shared/answers.ts'
import { connectionFailure } from '../../locales/connection-failure.ts'
import { texts } from '../../locales/texts.ts'

/** The system's codes that the user is told in words; the others come with a text of their own. */
const REASONS: Record<string, 'notThere' | 'notAllowed' | 'notFolder'> = {
  ENOENT: 'notThere',
  EACCES: 'notAllowed',
  EPERM: 'notAllowed',
  ENOTDIR: 'notFolder',
}

/** Why a folder cannot be looked into. */
export function folderFailure(failure: Failed): string {
  const reason = REASONS[failure.code ?? '']
  if (reason) return texts.t(`file.${reason}`, { ns: 'dialogs' })
  return connectionFailure(failure) ?? failure.error.replace(/^Error: /, '')
}
