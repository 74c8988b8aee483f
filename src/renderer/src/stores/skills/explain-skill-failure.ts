import type { Failed } from '#shared/answers.ts'
import type { SkillFailureCode } from '#shared/services/skills.ts'
import { en } from '../../locales/en.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

const isKnown = (code: string | undefined): code is SkillFailureCode =>
  code !== undefined && Object.hasOwn(en.layout.skillsPage.reason, code)

/** The host's own words name the server or the file; other languages say before them what they are about. */
export const explainSkillFailure = ({ error, code }: Failed): string =>
  isKnown(code) ? texts.t(`skillsPage.reason.${code}`, { ns: 'layout', error }) : fileFailure({ error, code })
