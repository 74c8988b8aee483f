/**
 * Signs the configured providers in and keeps them signed in. However that is done, the record's `apiKey`
 * then holds the access token, which the wire adapters send like any key.
 */
import { RequestError } from '../../base/api/request-error.ts'
import { parseObject } from '../../base/api/wire-json.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import type { ProviderRecord } from '../../stores/provider/records.ts'
import { recallProviderSecrets, useProviderStore } from '../../stores/provider-store.ts'
import {
  type ChannelRecipient,
  fetchChannelUserInfo,
  sendChannelCode,
  verifyChannelCode,
} from './channel-login.ts'
import { startOAuthFlow } from './oauth-flow.ts'
import { refreshOAuthFlow } from './oauth-token.ts'

/** A token that expires within this time is renewed before it is used. */
const REFRESH_SKEW_MS = 120_000

/**
 * The renewals under way, one for each provider: a server that accepts a refresh token once would refuse the second of two
 * requests, or end the sign-in.
 */
const refreshes = new Map<string, Promise<boolean>>()

/** Whether the provider is signed in, once its token has been renewed where that was due. It never fails. */
export async function ensureProviderAuthReady(providerId: string): Promise<boolean> {
  try {
    const provider = getProviderById(providerId)
    if (!provider || (!provider.apiKey && needsSecret(provider))) await recallProviderSecrets()
    return await isSignedIn(providerId)
  } catch (error) {
    console.error('[Auth] The sign-in could not be renewed:', error)
    // The sign-in still holds where the service is out of order, or a hotel's network has answered in its place.
    return !isSignInOver(error)
  }
}

/**
 * The access token to send now; undefined for a provider without OAuth. Fails when the token has expired and its renewal
 * fails. A token that has no renewal is answered as it is.
 */
export async function keepSignedIn(providerId: string): Promise<string | undefined> {
  const { authMode, oauth } = getProviderById(providerId) ?? {}
  if (authMode !== 'oauth' || !oauth) return undefined
  try {
    await isSignedIn(providerId)
  } catch (error) {
    if ((oauth.expiresAt ?? Infinity) <= Date.now()) throw error
  }
  return getProviderById(providerId)?.apiKey
}

/** Replaces a token that the service refused before it expired: it was withdrawn, or the clock was wrong at the sign-in. */
export async function renewRefusedToken(providerId: string, refused: string): Promise<string | undefined> {
  const tokenOf = () => {
    const { authMode, apiKey } = getProviderById(providerId) ?? {}
    return authMode === 'oauth' && apiKey !== refused ? apiKey : undefined
  }
  // Another request may have renewed the token already, after the same refusal.
  if (tokenOf() !== undefined) return tokenOf()
  try {
    await refreshProviderOAuth(providerId, true)
  } catch (error) {
    console.error('[Auth] The sign-in could not be renewed:', error)
  }
  return tokenOf()
}

/** Only the service itself can end a sign-in, and says so in the words of the protocol. */
function isSignInOver(error: unknown): boolean {
  if (!(error instanceof RequestError) || ![400, 401].includes(error.status ?? 0)) return false
  return parseObject(error.message)?.error !== undefined
}

async function isSignedIn(providerId: string): Promise<boolean> {
  const provider = getProviderById(providerId)
  switch (provider?.authMode) {
    case undefined:
    case 'apiKey':
      return provider !== undefined && (!needsSecret(provider) || provider.apiKey !== '')
    case 'oauth': {
      const { accessToken, expiresAt } = provider.oauth ?? {}
      if (!accessToken) return false
      if (expiresAt !== undefined && expiresAt - Date.now() <= REFRESH_SKEW_MS) {
        return (await refreshProviderOAuth(providerId, true)) || expiresAt > Date.now()
      }
      if (!provider.apiKey) setProviderAuth(providerId, { apiKey: accessToken })
      return true
    }
    case 'channel': {
      const { accessToken, accessTokenExpiresAt } = provider.channel ?? {}
      if (!accessToken) return false
      if (!provider.apiKey) setProviderAuth(providerId, { apiKey: accessToken })
      return !accessTokenExpiresAt || accessTokenExpiresAt > Date.now()
    }
    default:
      return false
  }
}

function needsSecret({ authMode = 'apiKey', requiresApiKey }: ProviderRecord): boolean {
  return authMode !== 'apiKey' || requiresApiKey !== false
}

/** A cancelled sign-in fails with an error named "AbortError". */
export async function startProviderOAuth(providerId: string, signal?: AbortSignal): Promise<void> {
  const { oauthConfig } = requireProvider(providerId)
  if (!oauthConfig?.authorizeUrl || !oauthConfig.tokenUrl || !oauthConfig.clientId) {
    throw failure('oauthConfigMissing', 'OAuth config is incomplete')
  }
  const oauth = await startOAuthFlow(oauthConfig, signal)
  setProviderAuth(providerId, { authMode: 'oauth', oauth, apiKey: oauth.accessToken })
}

/** False when there is nothing to renew the token with; fails when the provider refuses. */
export function refreshProviderOAuth(providerId: string, force = false): Promise<boolean> {
  const running = refreshes.get(providerId)
  if (running) return running
  const refresh = refreshToken(providerId, force).finally(() => refreshes.delete(providerId))
  refreshes.set(providerId, refresh)
  return refresh
}

async function refreshToken(providerId: string, force: boolean): Promise<boolean> {
  const { authMode, oauthConfig, oauth } = getProviderById(providerId) ?? {}
  if (authMode !== 'oauth' || !oauthConfig?.tokenUrl || !oauthConfig.clientId || !oauth?.refreshToken) {
    return false
  }
  const { expiresAt } = oauth
  if (!force && expiresAt !== undefined && expiresAt - Date.now() > REFRESH_SKEW_MS) return true

  const token = await refreshOAuthFlow(oauthConfig, oauth.refreshToken)
  // If the user has signed out or in again during the renewal, that counts, and not the renewed token.
  const current = getProviderById(providerId)?.oauth
  if (current?.refreshToken !== oauth.refreshToken) return Boolean(current?.accessToken)
  setProviderAuth(providerId, {
    oauth: { ...oauth, ...token, refreshToken: token.refreshToken ?? oauth.refreshToken },
    apiKey: token.accessToken,
  })
  return true
}

export function disconnectProviderOAuth(providerId: string): void {
  setProviderAuth(providerId, { oauth: undefined, apiKey: '' })
}

export async function sendProviderChannelCode({
  providerId,
  ...recipient
}: { providerId: string } & ChannelRecipient): Promise<void> {
  await sendChannelCode({ ...getChannelApplication(providerId), ...recipient })
}

export async function verifyProviderChannelCode({
  providerId,
  code,
  ...recipient
}: { providerId: string; code: string } & ChannelRecipient): Promise<void> {
  const { config, appId, appToken } = getChannelApplication(providerId)
  const { accessToken } = await verifyChannelCode({ config, appId, appToken, code, ...recipient })
  const userInfo = await fetchChannelUserInfo(config, accessToken).catch((error) => {
    // The profile is only shown; without it the user is signed in all the same.
    console.error('[Auth] The profile could not be read:', error)
    return undefined
  })
  const { channelType } = recipient
  setProviderAuth(providerId, {
    authMode: 'channel',
    channel: { appId, appToken, accessToken, channelType, userInfo },
    apiKey: accessToken,
  })
}

export async function refreshProviderChannelUserInfo(providerId: string): Promise<void> {
  const { channelConfig, channel } = getProviderById(providerId) ?? {}
  if (!channelConfig || !channel?.accessToken) return
  const userInfo = await fetchChannelUserInfo(channelConfig, channel.accessToken)
  const current = getProviderById(providerId)?.channel
  if (current) setProviderAuth(providerId, { channel: { ...current, userInfo } })
}

export function clearProviderChannelAuth(providerId: string): void {
  setProviderAuth(providerId, { channel: undefined, apiKey: '' })
}

function getChannelApplication(providerId: string) {
  const { channelConfig: config, channel } = requireProvider(providerId)
  if (!config) throw new Error('Channel config missing')
  const appId = channel?.appId.trim() || config.defaultAppId?.trim() || ''
  return { config, appId, appToken: channel?.appToken.trim() ?? '' }
}

function requireProvider(providerId: string): ProviderRecord {
  const provider = getProviderById(providerId)
  if (!provider) throw new Error('Provider not found')
  return provider
}

function getProviderById(providerId: string): ProviderRecord | undefined {
  return useProviderStore.getState().providers.find(({ id }) => id === providerId)
}

function setProviderAuth(providerId: string, patch: Partial<ProviderRecord>): void {
  useProviderStore.getState().updateProvider(providerId, patch)
}
