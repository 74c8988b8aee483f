import { ensureProviderAuthReady } from '../../../../lib/provider-sign-in/provider-auth.ts'
import { texts } from '../../../../locales/texts.ts'
import { findProvider } from '../../../../stores/provider/choices.ts'
import { isSignedIn } from '../../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../../stores/provider/records.ts'
import { shownProviderName } from '../../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../../stores/provider-store.ts'
import type { Work } from './connection-work.ts'
import { report } from './report.ts'

const MISSING = { apiKey: 'noApiKey', oauth: 'oauthRequired', channel: 'channelRequired' } as const

/** Gives the provider as it is after its sign-in was renewed, or undefined once the user was told why it can't be asked. */
export async function ensureAuthForRequest(
  work: Work,
  { id }: ProviderRecord,
): Promise<ProviderRecord | undefined> {
  const isReady = await ensureProviderAuthReady(id)
  const provider = findProvider(useProviderStore.getState(), id)
  if (!provider || isReady) return provider
  // A provider that still counts as signed in has a sign-in that has expired.
  const title = isSignedIn(provider)
    ? texts.t('connection.signInOver', { ns: 'settings', service: shownProviderName(provider) })
    : texts.t(`provider.${MISSING[provider.authMode ?? 'apiKey']}`, { ns: 'settings' })
  report('error', work, provider, { title })
  return undefined
}
