import type { CallFailure } from '../../../base/api/messages.ts'
import { isKey } from '../../../base/is-key.ts'
import { en } from '../../../locales/en.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'

/** Why a call has failed: in the user's language where there are words for it, else in the words that the model reads. */
export function failureText({ reason, error: said, ...values }: CallFailure): string {
  // Leaves out "Error: ", since a title or a red mark beside the text already says so.
  const error = said.replace(/^Error: /, '')
  if (isKey(en.chat.toolCall.failure, reason))
    return texts.t(`toolCall.failure.${reason}`, { ns: 'chat', error })
  const why = fileFailure({ error, code: reason, words: { reason, ...values } })
  return why.includes(error) ? why : `${why}\n${error}`
}
