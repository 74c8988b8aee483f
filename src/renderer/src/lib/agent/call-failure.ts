/** How a call fails: in words for the model, and with a reason by which the user is told in his language. */
import type { FailureWords } from '#shared/answers.ts'
import { cutText } from '../../base/cut-text.ts'
import { asFailed } from '../../base/ipc/or-failed.ts'
import { LONGEST_ERROR } from '../../stores/chat/call-endings.ts'
import type { CallAnswer } from '../tools/tool-types.ts'

export const failCall = (reason: string, error: string, words?: FailureWords): CallAnswer => ({
  content: JSON.stringify({ error }),
  failure: { reason, ...words, error: cutText(error, LONGEST_ERROR) },
})

/** The reason is the system's error code where the tool has given none. */
export function catchCall(thrown: unknown): CallAnswer {
  const { error, code = 'other', words } = asFailed(thrown)
  return failCall(code, error, words)
}
