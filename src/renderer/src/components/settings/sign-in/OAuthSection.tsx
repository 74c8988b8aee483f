/*
 * Draws the panel for signing in through the browser and controls the attempt from start to end.
 * Connecting runs the sign-in, then loads the model list for presets that have a catalogue, and
 * finally adopts the provider. An access token in the provider record switches the buttons from
 * connecting to refreshing and disconnecting. One abort controller, held in a ref, is shared by
 * the cancel button and the cleanup on unmounting.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import {
  disconnectProviderOAuth,
  refreshProviderOAuth,
  startProviderOAuth,
} from '../../../lib/provider-sign-in/provider-auth.ts'
import { findPreset } from '../../../stores/provider/presets.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { useQuotaStore } from '../../../stores/quota-store.ts'
import { Button } from '../../ui/Button.tsx'
import { adoptProvider } from '../provider/connection/adopt-provider.ts'
import { handleFetchModels } from '../provider/connection/fetch-models.ts'
import { quotaKeys } from './quota-keys.ts'
import { SignInStatus } from './SignInStatus.tsx'
import { useSignInAction } from './use-sign-in-action.ts'

/** Signs in on the provider's own page, which opens in the user's browser and leads back here. */
export function OAuthSection({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const { id, builtinId, oauth, oauthConfig, ui } = provider
  const isConnected = Boolean(oauth?.accessToken)
  // All three values are needed to sign in: if only clientId is missing, the connect button is
  // disabled and a note is shown. Providers that hide these settings are exempt, since the user
  // could not fill them in there.
  const isIncomplete =
    !ui?.hideOAuthSettings && !(oauthConfig?.authorizeUrl && oauthConfig.tokenUrl && oauthConfig.clientId)

  // A ref keeps the controller across renders without causing one, and lets the cleanup reach the
  // latest attempt.
  const cancel = useRef<AbortController>(undefined)
  // A sign-in under way is cancelled when another provider is shown or the panel is closed.
  useEffect(() => () => cancel.current?.abort(), [])

  const connecting = useSignInAction(
    provider,
    { done: 'oauthConnected', failed: 'oauthConnectFailed' },
    async () => {
      // Each attempt needs its own controller, because an aborted signal stays aborted and would
      // stop the next attempt at once.
      cancel.current = new AbortController()
      await startProviderOAuth(id, cancel.current.signal)
      // Must follow the sign-in, which the request for the list depends on. A failed listing is
      // reported by handleFetchModels itself and does not turn the sign-in into a failure.
      if (findPreset(builtinId)?.cataloguePath) await handleFetchModels(provider)
      return await adoptProvider(id)
    },
  )
  // The hook receives false when the refresh yields nothing and undefined when it succeeds, never
  // the refreshed value itself.
  const refreshing = useSignInAction(
    provider,
    { done: 'oauthRefreshed', failed: 'oauthRefreshFailed' },
    async () => ((await refreshProviderOAuth(id, true)) ? undefined : false),
  )
  const disconnect = () => {
    disconnectProviderOAuth(id)
    // Quota figures are stored apart from the provider, possibly under several keys, so they are
    // cleared here; otherwise those of the disconnected account would remain.
    for (const key of quotaKeys(provider)) useQuotaStore.getState().clearQuota(key)
    toast.success(t('provider.oauthDisconnected'))
  }

  return (
    <SignInStatus
      label={t('provider.oauthLogin')}
      isConnected={isConnected}
      state={isConnected ? t('provider.oauthConnected') : t('provider.oauthNotConnected')}
      account={oauth?.accountId && t('provider.oauthAccount', { account: oauth.accountId })}
      note={isIncomplete && t('provider.oauthConfigMissing')}
    >
      {isConnected ? (
        <>
          <Button icon={<RefreshCw />} busy={refreshing.isBusy} onClick={refreshing.start}>
            {refreshing.isBusy ? t('provider.oauthRefreshing') : t('provider.oauthRefresh')}
          </Button>
          <Button variant="ghost" onClick={disconnect}>
            {t('provider.oauthDisconnect')}
          </Button>
        </>
      ) : (
        <>
          <Button busy={connecting.isBusy} disabled={isIncomplete} onClick={connecting.start}>
            {connecting.isBusy ? t('provider.oauthConnecting') : t('provider.oauthConnect')}
          </Button>
          {connecting.isBusy && (
            <Button variant="ghost" onClick={() => cancel.current?.abort()}>
              {common('action.cancel')}
            </Button>
          )}
        </>
      )}
    </SignInStatus>
  )
}
