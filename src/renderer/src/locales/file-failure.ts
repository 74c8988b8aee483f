import type { Failed } from '#shared/answers.ts'
import { texts } from './texts.ts'

/** The system's codes that the user is told in words. */
const REASONS: Record<string, 'notThere' | 'notAllowed' | 'diskFull'> = {
  ENOENT: 'notThere',
  EACCES: 'notAllowed',
  EPERM: 'notAllowed',
  EROFS: 'notAllowed',
  ENOSPC: 'diskFull',
}

/** Why a file cannot be read or written. */
export function fileFailure({ error, code }: Failed): string {
  const reason = REASONS[code ?? '']
  return reason ? texts.t(`preview.reason.${reason}`, { ns: 'layout' }) : error.replace(/^Error: /, '')
}
