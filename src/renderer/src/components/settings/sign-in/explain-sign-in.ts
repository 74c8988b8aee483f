import type { Failed } from '#shared/answers.ts'
import { readReason } from '../../../base/api/reason.ts'
import { RequestError } from '../../../base/api/request-error.ts'
import { asFailed } from '../../../base/ipc/or-failed.ts'
import { isKey } from '../../../base/is-key.ts'
import { OAuthAddressError } from '../../../lib/provider-sign-in/oauth-flow.ts'
import { withNote } from '../../../locales/combine.ts'
import { en } from '../../../locales/en.ts'
import { texts } from '../../../locales/texts.ts'
import { isSignedIn } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'

/** Says in one sentence why a sign-in failed, with the service's own words behind it. */
export function explainSignIn(error: unknown, provider: ProviderRecord): string {
  if (error instanceof OAuthAddressError) {
    const field = texts.t(`provider.${error.field}`, { ns: 'settings' })
    return texts.t('provider.oauthAddressInvalid', { ns: 'settings', field })
  }
  const failed = asFailed(error)
  const reason = failed.words?.reason
  // These reasons name a field that the user has left out.
  if (isKey(en.settings.provider, reason)) return texts.t(`provider.${reason}`, { ns: 'settings' })
  const kind = error instanceof RequestError ? findRefusal(error, provider) : findEnd(failed)
  const sentence = texts.t(`connection.${kind}`, { ns: 'settings', service: shownProviderName(provider) })
  return withNote(sentence, readReason(failed.error))
}

function findRefusal({ status, message }: RequestError, provider: ProviderRecord) {
  if (status === undefined) return 'unreachableByProxy'
  if (status >= 500) return 'outOfOrder'
  if (status === 429) return 'tooManyRequests'
  // An answer in HTML comes from a network that asks for its own sign-in first.
  if (/^\s*</.test(message)) return 'intercepted'
  return /invalid_grant|refresh_token/.test(message) && isSignedIn(provider) ? 'signInOver' : 'signInRefused'
}

function findEnd({ code, words }: Failed) {
  if (code === 'EADDRINUSE') return 'returnTaken'
  return words?.reason === 'signInTimedOut' ? words.reason : 'signInRefused'
}
