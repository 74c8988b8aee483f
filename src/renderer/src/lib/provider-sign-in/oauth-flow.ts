/**
 * OAuth 2.0 with an authorization code and PKCE: the provider's page opens in the user's browser, whose
 * redirect arrives at a receiver of the host on this machine.
 */
import { nanoid } from 'nanoid'
import type { OAuthEvents } from '#shared/services/oauth.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { failure, orThrow } from '../../base/ipc/or-failed.ts'
import { isWebAddress } from '../../stores/provider/readiness.ts'
import type { OAuthConfig, OAuthToken } from '../../stores/provider/records.ts'
import { openOutside } from '../open-outside.ts'
import { exchangeToken } from './oauth-token.ts'

type Callback = OAuthEvents['callbackReceived']

/**
 * Five minutes for the user to sign in and consent.
 */
const TIMEOUT_MS = 300_000

/** Nothing was opened for the sign-in, since `field` of its settings holds no valid address. */
export class OAuthAddressError extends Error {
  override readonly name = 'OAuthAddressError'
  readonly field: 'oauthAuthorizeUrl' | 'oauthTokenUrl'
  constructor(field: OAuthAddressError['field']) {
    super(`Invalid ${field}`)
    this.field = field
  }
}

/**
 * Checks the settings and the signal before anything starts, then gets a code through the browser
 * and trades it for tokens. The verifier is kept here until that second step; the browser gets
 * only its hash.
 */
export async function startOAuthFlow(config: OAuthConfig, signal?: AbortSignal): Promise<OAuthToken> {
  const { authorizeUrl, tokenUrl, clientId, scope, usePkce = true } = config
  if (!authorizeUrl || !tokenUrl || !clientId) {
    throw failure('oauthConfigMissing', 'OAuth config missing authorizeUrl/tokenUrl/clientId')
  }
  if (!isWebAddress(authorizeUrl)) throw new OAuthAddressError('oauthAuthorizeUrl')
  if (!isWebAddress(tokenUrl)) throw new OAuthAddressError('oauthTokenUrl')
  if (signal?.aborted) throw createAbortError()
  const codeVerifier = usePkce ? nanoid(64) : undefined
  const { code, redirectUri } = await askForConsent(config, codeVerifier, signal)
  // `redirect_uri` repeats the address from the authorization request, since OAuth servers compare
  // the two.
  return exchangeToken(config, {
    grant_type: 'authorization_code',
    client_id: clientId,
    code,
    redirect_uri: redirectUri,
    ...(codeVerifier && { code_verifier: codeVerifier }),
    ...(scope && config.includeScopeInTokenRequest !== false && { scope }),
  })
}

async function askForConsent(config: OAuthConfig, codeVerifier: string | undefined, signal?: AbortSignal) {
  // `requestId` picks this sign-in's callback out of those that the host reports, while `state`
  // goes both to the provider and to the receiver, which is told to expect it back.
  const requestId = nanoid()
  const state = nanoid(32)
  const codeChallenge = codeVerifier && (await hashVerifier(codeVerifier))
  const over = new AbortController()
  try {
    const { redirectPort: port, redirectPath: path } = config
    const receiver = { requestId, port, path, expectedState: state }
    const { redirectUri } = orThrow(await ipcClient.invoke('OAuthCallbackServer.start', receiver))
    if (!redirectUri) throw new Error('Failed to start OAuth callback server')
    // The user may have cancelled while the receiver was starting. Leaving here still runs
    // `finally`, which stops it.
    if (signal?.aborted) throw createAbortError()

    const url = buildAuthorizeUrl(config, { redirectUri, state, codeChallenge })
    // The wait begins before the browser opens: a user who is signed in there already is sent back at once.
    const signals = signal ? [signal, over.signal] : [over.signal]
    const redirect = waitForCallback(requestId, TIMEOUT_MS, AbortSignal.any(signals))
    // Not awaited, as the redirect may come before this call ends. If the browser does not open,
    // `openOutside` shows the address for copying, and the wait goes on for a page opened by hand.
    void openOutside(url)
    const { code, error, errorDescription } = await redirect
    if (error) throw new Error(errorDescription || error)
    if (!code) throw new Error('OAuth callback missing code')
    return { code, redirectUri }
  } finally {
    // Once the wait has settled this abort does nothing, since `end` has removed the listener.
    over.abort()
    ipcClient.send('OAuthCallbackServer.stop', { requestId })
  }
}

function buildAuthorizeUrl(
  config: OAuthConfig,
  params: { redirectUri: string; state: string; codeChallenge?: string },
): string {
  const url = new URL(config.authorizeUrl)
  const { codeChallenge } = params
  const query = {
    response_type: 'code',
    client_id: config.clientId,
    redirect_uri: params.redirectUri,
    scope: config.scope,
    state: params.state,
    ...(codeChallenge && { code_challenge: codeChallenge, code_challenge_method: 'S256' }),
  }
  // Later entries win and empty ones are skipped: an extra `client_id` replaces the configured
  // one, while an extra `prompt` of '' leaves a `prompt=login` in the address itself untouched.
  for (const [name, value] of [...Object.entries(query), ...Object.entries(config.extraParams ?? {})]) {
    if (value) url.searchParams.set(name, value)
  }
  return url.href
}

async function hashVerifier(codeVerifier: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(codeVerifier))
  const base64 = btoa(String.fromCharCode(...new Uint8Array(digest)))
  // PKCE wants base64url without padding: the 32 bytes of the hash give 44 characters of base64,
  // and 43 once the '=' is gone.
  return base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}

export function waitForCallback(
  requestId: string,
  timeoutMs = TIMEOUT_MS,
  signal?: AbortSignal,
): Promise<Callback> {
  return new Promise((resolve, reject) => {
    // Each way out calls this first, so the timer and both listeners are gone before the promise
    // settles.
    const end = () => {
      clearTimeout(timer)
      unsubscribe()
      signal?.removeEventListener('abort', cancel)
    }
    const cancel = () => {
      end()
      reject(createAbortError())
    }
    const timer = setTimeout(() => {
      end()
      reject(failure('signInTimedOut', 'OAuth timed out'))
    }, timeoutMs)
    const unsubscribe = ipcClient.on('OAuthCallbackServer.callbackReceived', (callback) => {
      if (callback.requestId !== requestId) return
      end()
      resolve(callback)
    })
    // Comes last because `cancel` uses `timer` and `unsubscribe`, which must have been set by
    // then. A signal that is already aborted fires no further event, so it has to be checked by
    // hand.
    if (signal?.aborted) cancel()
    else signal?.addEventListener('abort', cancel)
  })
}

/** Callers tell a cancelled sign-in from a failed one by the name of the error. */
function createAbortError(): Error {
  return Object.assign(new Error('OAuth cancelled'), { name: 'AbortError' })
}
