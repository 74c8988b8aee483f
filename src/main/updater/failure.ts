import type { UpdateFailureCode } from '#shared/services/updater.ts'

/** One of which the page has more to say than these words. */
export const failure = (code: UpdateFailureCode, message: string): Error =>
  Object.assign(new Error(message), { code })
