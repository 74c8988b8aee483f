/** How a call fails: in words for the model, and with a reason by which the user is told in his language. */
import type { FailureWords } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { cutText } from '../../base/cut-text.ts'
import { LONGEST_ERROR } from '../../stores/chat/call-endings.ts'
import type { CallAnswer } from '../tools/tool-types.ts'

export const failCall = (reason: string, error: string, words?: FailureWords): CallAnswer => ({
  content: JSON.stringify({ error }),
  failure: { reason, ...words, error: cutText(error, LONGEST_ERROR) },
})

/** What was thrown may know its reason, or have a code of the system. */
export function catchCall(thrown: unknown): CallAnswer {
  const { code, words } = Object(thrown)
  return failCall(typeof code === 'string' ? code : 'other', errorMessage(thrown), words)
}
