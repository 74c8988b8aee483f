/*
 * A button that runs one real search with the stored settings and tells in a toast whether it
 * worked. The component keeps only the busy state; testSearch reads the settings, calls the search
 * service and reports the outcome itself.
 */
import { Search } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { texts } from '../../../locales/texts.ts'
import { recallSettingsSecrets, useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { explainSearch } from './explain-search.ts'
import { findSearchProvider } from './search-providers.ts'

export function TestSearch() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  const [isTesting, setTesting] = useState(false)
  // Relies on testSearch never rejecting, since an error passing through would skip the last line
  // and leave the button busy.
  const test = async () => {
    setTesting(true)
    await testSearch()
    setTesting(false)
  }
  return (
    <div className="ui-field">
      <div />
      <div>
        <Button icon={<Search aria-hidden />} busy={isTesting} onClick={() => void test()}>
          {t(isTesting ? 'testing' : 'test')}
        </Button>
      </div>
      <div className="text-xs text-ink-faint">{t('testDesc')}</div>
    </div>
  )
}

async function testSearch(): Promise<void> {
  try {
    // Comes before the settings are read, so that the key checked and sent is the one the store
    // holds after the recall.
    await recallSettingsSecrets()
    const { webSearchProvider, webSearchApiKey, webSearchMaxResults, webSearchTimeout } =
      useSettingsStore.getState()
    const provider = findSearchProvider(webSearchProvider)
    // Ends the test before any request when a needed key is missing. A provider that is not in the
    // table skips this check and is still tried.
    if (provider?.needsKey && !webSearchApiKey) {
      toast.error(texts.t('websearch.apiKeyRequired', { ns: 'settings' }))
      return
    }
    // Sends the user's own limits, so a timeout that is too short shows up in the test as well.
    const answer = await ipcClient.invoke('WebSearchService.search', {
      query: 'test search query',
      provider: webSearchProvider,
      maxResults: webSearchMaxResults,
      searchMode: 'web',
      apiKey: webSearchApiKey,
      timeout: webSearchTimeout,
    })
    // The service returns a failed search as an answer, which is thrown to reach the catch below.
    // For an unknown provider, the stored value doubles as its name in the explanation.
    if (answer.error !== undefined)
      throw new Error(
        explainSearch(answer, provider ?? { value: webSearchProvider, label: webSearchProvider }),
      )
    toast.success(texts.t('websearch.testSuccess', { ns: 'settings', count: answer.totalResults }))
  } catch (error) {
    toast.error(texts.t('websearch.testFailed', { ns: 'settings', error: errorMessage(error) }))
  }
}
