import type { Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'

/** A connection that breaks is one more reason why something cannot be had. */
export const asFailed = (error: unknown): Failed => ({ error: errorMessage(error) })

export async function orFailed<Answer>(request: () => Promise<Answer>): Promise<Answer | Failed> {
  try {
    return await request()
  } catch (error) {
    return asFailed(error)
  }
}
