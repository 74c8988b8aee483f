import type { TFunction } from 'i18next'
import { NOT_TEXT } from '../../../lib/tools/check-text.ts'
import type { toolCall } from '../../../locales/en/chat/tool-call.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { findEnding } from './known-endings.ts'

/** What tools tell the model most often. They know no codes: a model reads words. */
const SAID: [RegExp, keyof typeof toolCall.reason][] = [
  [/^Invalid regex pattern/, 'badPattern'],
  [/^(Search path does not exist|There is no such folder)/, 'noFolder'],
  [/^Task ".*" not found/, 'noTask'],
  [/^Job ".*" not found/, 'noJob'],
  [/^old_string not found|old_string.* not found in file/, 'noText'],
  [/exists already, and you have not read it/, 'notRead'],
  [/has changed since it was read/, 'changed'],
  [/^The answer would have \d+ characters/, 'tooLong'],
  [/^No active team/, 'noTeam'],
  [/^Unknown tool/, 'noTool'],
  [/^This call was not run, because its input is no JSON/, 'noJson'],
  [/^Web search failed/, 'noSearch'],
]

/** Why a call failed, in the user's language where the application itself has ended it or knows the reason. */
export function failureText(said: string, t: TFunction<'chat'>): string {
  if (said.endsWith(NOT_TEXT)) return t('toolCall.failure.notText')
  const ending = findEnding(said)
  if (ending) return t(`toolCall.failure.${ending}`)
  // Where it is shown, a title or a red mark says so already.
  const error = said.replace(/^Error: /, '')
  const code = /^(?:[A-Z][\w ]* failed: )?(E[A-Z]{3,}):/.exec(error)?.[1]
  const why = fileFailure({ error, ...(code && { code }) })
  if (why !== error) return `${why}\n${error}`
  const reason = SAID.find(([words]) => words.test(error))?.[1]
  return reason ? t(`toolCall.reason.${reason}`, { error }) : error
}
