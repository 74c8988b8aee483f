import type { SkillFailureCode } from '#shared/services/skills.ts'

/** A failure for which the page has more to say than this message. */
export const failure = (code: SkillFailureCode, message: string): Error =>
  Object.assign(new Error(message), { code })
