import type { UpdateFailureCode } from '#shared/services/updater.ts'

/** A failure that the page explains by its code, with more than this message. */
export const failure = (code: UpdateFailureCode, message: string): Error =>
  Object.assign(new Error(message), { code })
