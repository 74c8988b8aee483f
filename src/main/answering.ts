/** For operations that can fail in the course of things: whoever asks gets the failure as an answer, with its code. */
import type { Done, Failed } from '#shared/answers.ts'

export function answering<Args extends unknown[], Answer>(
  operation: (...args: Args) => Promise<Answer>,
  tell: (error: unknown) => string = String,
) {
  return async (...args: Args): Promise<Answer | Failed> => {
    try {
      return await operation(...args)
    } catch (error) {
      const { code, words } = error as NodeJS.ErrnoException & Pick<Failed, 'words'>
      return { error: tell(error), code, ...(words && { words }) }
    }
  }
}

/** Like `answering`, for an operation that only has to succeed. */
export function doing<Args extends unknown[]>(
  operation: (...args: Args) => Promise<unknown>,
  tell?: (error: unknown) => string,
) {
  return answering(async (...args: Args): Promise<Done> => {
    await operation(...args)
    return { success: true }
  }, tell)
}
