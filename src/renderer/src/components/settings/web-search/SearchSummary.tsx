/*
 * Sums up the current search settings as lines of name and value, straight from the settings
 * store.
 */
import { useTranslation } from 'react-i18next'
import { withValue } from '../../../locales/combine.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { findSearchProvider } from './search-providers.ts'

export function SearchSummary() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  const { webSearchProvider, webSearchApiKey, webSearchMaxResults, webSearchTimeout } = useSettingsStore()
  // Undefined for a value that is not in the table. The summary then shows the stored value itself
  // and has no line for a key.
  const provider = findSearchProvider(webSearchProvider)
  // The translated names also serve as React keys below, so no two may be equal. A timeout of
  // 30_000 is given as 30 seconds.
  const lines = [
    [t('provider'), provider?.label ?? webSearchProvider],
    ...(provider?.needsKey ? [[t('apiKey'), webSearchApiKey ? '••••••••' : t('notSet')]] : []),
    [t('maxResults'), webSearchMaxResults],
    [t('timeoutShort'), t('seconds', { count: webSearchTimeout / 1000 })],
  ]
  return (
    <section className="mt-5 rounded-md bg-sunken p-3.5 text-xs">
      <h3 className="mb-1 text-sm font-medium">{t('configSummary')}</h3>
      {lines.map(([name, value]) => (
        <div key={name}>
          <b className="font-medium">{withValue(String(name))}</b>
          {value}
        </div>
      ))}
    </section>
  )
}
