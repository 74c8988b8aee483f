import type { Failed, OrFailed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'

/** Makes a failed answer of what was thrown, such as a connection that broke. */
export function asFailed(error: unknown): Failed {
  const { code, words } = Object(error)
  return { error: errorMessage(error), ...(typeof code === 'string' && { code }), ...(words && { words }) }
}

export async function orFailed<Answer>(request: () => Promise<Answer>): Promise<Answer | Failed> {
  try {
    return await request()
  } catch (error) {
    return asFailed(error)
  }
}

/** Throws a failed answer, for callers that cannot go on without the result. */
export function orThrow<Answer>(answer: OrFailed<Answer>): Answer {
  if (answer.error !== undefined) throw toError(answer as Failed)
  return answer as Answer
}

/** An error that still has the failure's code and reason. */
export const toError = ({ error, code, words }: Failed): Error =>
  Object.assign(new Error(error), code && { code }, words && { words })

/** The reason names the text in the language of the user. */
export const failure = (reason: string, error: string): Error => toError({ error, words: { reason } })
