import type { Failed } from '#shared/answers.ts'
import { isKey } from '../../base/is-key.ts'
import { en } from '../../locales/en.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

/**
 * The host's own words are English and name the server or the file. Other languages put in front of them what has gone
 * wrong.
 */
export const explainSkillFailure = ({ error, code }: Failed): string =>
  isKey(en.layout.skillsPage.reason, code)
    ? texts.t(`skillsPage.reason.${code}`, { ns: 'layout', error })
    : fileFailure({ error, code })
