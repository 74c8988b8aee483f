/*
 * Shows the quota that the store holds for a provider's account, or a line saying that there is
 * none. It fetches nothing itself: quotaKeys says where to look, the store supplies the entry, and
 * the functions of quota-format turn its fields into words.
 */
import { useTranslation } from 'react-i18next'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { useQuotaStore } from '../../../stores/quota-store.ts'
import { Field } from '../../ui/Field.tsx'
import { formatCredits, formatPercent, formatQuotaWindow } from './quota-format.ts'
import { quotaKeys } from './quota-keys.ts'

/** What is left of the account's quota, as its service said with the last answer. */
export function QuotaBox({ provider }: { provider: ProviderRecord }) {
  const { t, i18n } = useTranslation('settings')
  // The first key with an entry wins, so one under the provider's own id goes before 'codex-oauth'
  // and 'codex'. For a provider that reports no quota the list of keys is empty and quota stays
  // undefined.
  const quota = useQuotaStore(({ quotaByKey }) =>
    quotaKeys(provider)
      .map((key) => quotaByKey[key])
      .find(Boolean),
  )
  // Compared with undefined below, so that 0 is still shown, as 0%.
  const overLimit = quota?.primaryOverSecondaryLimitPercent
  return (
    <Field label={t('provider.codexQuotaTitle')}>
      {() =>
        quota ? (
          <dl className="quota">
            <dt>{t('provider.codexQuotaPlan')}</dt>
            <dd>{quota.planType || '-'}</dd>
            <dt>{t('provider.codexQuotaPrimary')}</dt>
            <dd className="font-mono">{formatQuotaWindow(quota.primary, t, i18n.language)}</dd>
            <dt>{t('provider.codexQuotaSecondary')}</dt>
            <dd className="font-mono">{formatQuotaWindow(quota.secondary, t, i18n.language)}</dd>
            <dt>{t('provider.codexQuotaCredits')}</dt>
            <dd>{formatCredits(quota, t)}</dd>
            {overLimit !== undefined && (
              <dd className="col-span-full">
                {t('provider.codexQuotaLimitOver', { percent: formatPercent(overLimit) ?? '-' })}
              </dd>
            )}
          </dl>
        ) : (
          <p className="pt-1 text-ink-faint">{t('provider.codexQuotaUnavailable')}</p>
        )
      }
    </Field>
  )
}
