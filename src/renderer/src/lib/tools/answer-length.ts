import { failure } from '../../base/ipc/or-failed.ts'

/**
 * In characters. A tool's result that fills a model's whole context would make it refuse this request and every later one.
 */
export const LONGEST_ANSWER = 256 * 1024

/** Gives the text back, or fails if it is too long. `advice` tells the model what to do instead. */
export function checkLength(text: string, advice: string): string {
  if (text.length <= LONGEST_ANSWER) return text
  throw failure(
    'tooLong',
    `The answer would have ${text.length} characters, and ${LONGEST_ANSWER} are the most that one call may give. ${advice}`,
  )
}
