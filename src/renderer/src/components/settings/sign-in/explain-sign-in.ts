import { errorMessage } from '#shared/error-message.ts'
import { readReason } from '../../../base/api/reason.ts'
import { RequestError } from '../../../base/api/request-error.ts'
import { OAuthAddressError } from '../../../lib/provider-sign-in/oauth-flow.ts'
import { withNote } from '../../../locales/combine.ts'
import { texts } from '../../../locales/texts.ts'
import { isSignedIn } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'

/** What the user has left out, by what the sign-in says of it. */
const MISSING = {
  'OAuth config': 'oauthConfigMissing',
  'Missing appId': 'channelAppIdPlaceholder',
  'Missing appToken': 'channelAppTokenPlaceholder',
  'Missing verification code': 'channelCodePlaceholder',
  'Missing mobile number': 'channelMobilePlaceholder',
  'Missing email address': 'channelEmailPlaceholder',
} as const

/** In one sentence of the user's language, with the service's own words behind it. */
export function explainSignIn(error: unknown, provider: ProviderRecord): string {
  if (error instanceof OAuthAddressError) {
    const field = texts.t(`provider.${error.field}`, { ns: 'settings' })
    return texts.t('provider.oauthAddressInvalid', { ns: 'settings', field })
  }
  const message = errorMessage(error)
  const missing = Object.entries(MISSING).find(([beginning]) => message.startsWith(beginning))?.[1]
  if (missing) return texts.t(`provider.${missing}`, { ns: 'settings' })
  const kind = error instanceof RequestError ? findRefusal(error, provider) : findEnd(message)
  const sentence = texts.t(`connection.${kind}`, { ns: 'settings', service: shownProviderName(provider) })
  const reason = readReason(message)
  return withNote(sentence, reason)
}

function findRefusal({ status, message }: RequestError, provider: ProviderRecord) {
  if (status === undefined) return 'unreachableByProxy'
  if (status >= 500) return 'outOfOrder'
  if (status === 429) return 'tooManyRequests'
  // The page at which a network asks for its own sign-in.
  if (/^\s*</.test(message)) return 'intercepted'
  return /invalid_grant|refresh_token/.test(message) && isSignedIn(provider) ? 'signInOver' : 'signInRefused'
}

function findEnd(message: string) {
  if (message.includes('EADDRINUSE')) return 'returnTaken'
  return message === 'OAuth timed out' ? 'signInTimedOut' : 'signInRefused'
}
