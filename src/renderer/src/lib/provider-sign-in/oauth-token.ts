/** Asks an authorization server for tokens and reads its answer. */

import { RequestError } from '../../base/api/request-error.ts'
import { objectOf, parseObject } from '../../base/api/wire-json.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import type { OAuthConfig, OAuthToken } from '../../stores/provider/records.ts'
import { LONGEST_REFUSAL, sendAuthRequest } from './auth-request.ts'

type BodyMode = NonNullable<OAuthConfig['tokenRequestMode']>

export function exchangeToken(config: OAuthConfig, fields: Record<string, string>): Promise<OAuthToken> {
  const { tokenRequestMode = 'form', tokenRequestHeaders } = config
  const headers = buildTokenHeaders(tokenRequestMode, tokenRequestHeaders)
  return sendTokenRequest(config, encodeBody(tokenRequestMode, fields), headers)
}

export async function refreshOAuthFlow(config: OAuthConfig, refreshToken: string): Promise<OAuthToken> {
  const { tokenUrl, clientId, refreshRequestMode = 'form', refreshRequestHeaders } = config
  if (!tokenUrl || !clientId) throw failure('oauthConfigMissing', 'OAuth config missing tokenUrl/clientId')
  const scope = config.refreshScope || config.scope
  const fields = {
    grant_type: 'refresh_token',
    client_id: clientId,
    refresh_token: refreshToken,
    ...(scope && { scope }),
  }
  const headers = buildTokenHeaders(refreshRequestMode, refreshRequestHeaders)
  return sendTokenRequest(config, encodeBody(refreshRequestMode, fields), headers)
}

function encodeBody(mode: BodyMode, fields: Record<string, string>): string {
  return mode === 'json' ? JSON.stringify(fields) : new URLSearchParams(fields).toString()
}

function buildTokenHeaders(mode: BodyMode, configured: Record<string, string> = {}) {
  const type = mode === 'json' ? 'application/json' : 'application/x-www-form-urlencoded'
  // Some servers answer as a form unless they are asked for JSON.
  return { 'Content-Type': type, Accept: 'application/json', ...configured }
}

async function sendTokenRequest(
  { tokenUrl, useSystemProxy }: OAuthConfig,
  body: string,
  headers: Record<string, string>,
): Promise<OAuthToken> {
  const request = { url: tokenUrl, method: 'POST', headers, body, useSystemProxy }
  const answer = await sendAuthRequest(request, 'Empty token response')
  const given = parseObject(answer)
  // Some servers refuse with status 200, in the words that belong to status 400.
  if (!given || given.error) throw new RequestError(answer.slice(0, LONGEST_REFUSAL), given ? 400 : 200)
  const token = normalizeTokenResponse(given)
  if (!token.accessToken) throw new Error('Missing access_token in response')
  return token
}

/** Every field is there, undefined where the answer lacks it: laid over an older token, it clears them. */
export function normalizeTokenResponse(answer: unknown): OAuthToken {
  const raw = objectOf(answer)
  const text = (key: string) => (raw[key] ? String(raw[key]) : undefined)
  const accessToken = text('access_token') ?? ''
  const seconds = Number(raw.expires_in)
  return {
    accessToken,
    refreshToken: text('refresh_token'),
    expiresAt: seconds && Number.isFinite(seconds) ? Date.now() + seconds * 1000 : undefined,
    scope: text('scope'),
    tokenType: text('token_type'),
    accountId: firstText(raw, 'account_id', 'accountId') ?? parseJwtAccountId(accessToken),
  }
}

/** Providers that name no account in their answer often do so within the token. */
function parseJwtAccountId(token: string): string | undefined {
  const payload = token.split('.')[1]
  if (!payload) return undefined
  try {
    const bytes = Uint8Array.from(atob(payload.replaceAll('-', '+').replaceAll('_', '/')), (character) =>
      character.charCodeAt(0),
    )
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return firstText(objectOf(claims), 'account_id', 'accountId', 'sub')
  } catch {
    // A token in a form of the provider's own.
    return undefined
  }
}

function firstText(record: Record<string, unknown>, ...keys: string[]): string | undefined {
  return keys.map((key) => record[key]).find((value) => typeof value === 'string' && value !== '') as
    | string
    | undefined
}
