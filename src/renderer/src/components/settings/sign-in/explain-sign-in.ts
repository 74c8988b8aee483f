import { errorMessage } from '#shared/error-message.ts'
import { readReason } from '../../../lib/agent/explain-failure.ts'
import { UnheardError } from '../../../lib/provider-sign-in/auth-request.ts'
import { texts } from '../../../locales/texts.ts'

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
export function explainSignIn(error: unknown, service: string): string {
  const message = errorMessage(error)
  const missing = Object.entries(MISSING).find(([beginning]) => message.startsWith(beginning))?.[1]
  if (missing) return texts.t(`provider.${missing}`, { ns: 'settings' })
  const sentence = texts.t(`connection.${findKind(error, message)}`, { ns: 'settings', service })
  return `${sentence} (${readReason(message)})`
}

function findKind(error: unknown, message: string) {
  if (error instanceof UnheardError) return 'unreachableByProxy'
  if (message.includes('EADDRINUSE')) return 'returnTaken'
  if (message === 'OAuth timed out') return 'signInTimedOut'
  return message.includes('invalid_grant') ? 'signInOver' : 'signInRefused'
}
