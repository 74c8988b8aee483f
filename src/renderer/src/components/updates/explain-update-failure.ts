import type { Failed } from '#shared/answers.ts'
import type { UpdateFailureCode } from '#shared/services/updater.ts'
import { enUpdates } from '../../locales/en/updates.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

const isKnown = (code: string | undefined): code is UpdateFailureCode =>
  code !== undefined && Object.hasOwn(enUpdates.reason, code)

export const explainUpdateFailure = ({ error, code }: Failed): string =>
  isKnown(code) ? texts.t(`reason.${code}`, { ns: 'updates', error }) : fileFailure({ error, code })
