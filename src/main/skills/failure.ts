import type { SkillFailureCode } from '#shared/services/skills.ts'

/** One of which the page has more to say than these words. */
export const failure = (code: SkillFailureCode, message: string): Error =>
  Object.assign(new Error(message), { code })
