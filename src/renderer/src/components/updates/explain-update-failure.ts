/*
 * Words a failed update for the user: a code listed in `enUpdates.reason` gets that text, any
 * other goes to `fileFailure`.
 */
import type { Failed } from '#shared/answers.ts'
import { isKey } from '../../base/is-key.ts'
import { enUpdates } from '../../locales/en/updates.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

export const explainUpdateFailure = ({ error, code }: Failed): string =>
  isKey(enUpdates.reason, code)
    ? texts.t(`reason.${code}`, { ns: 'updates', error })
    : fileFailure({ error, code })
