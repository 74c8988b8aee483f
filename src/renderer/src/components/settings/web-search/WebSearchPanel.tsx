/*
 * Settings panel for web search, with a switch that decides whether the rest is shown. Its parts
 * pass no values to one another: the provider fields, limits, test and summary each read the
 * settings store, so an edit in one reaches the others through it.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { Select } from '../../ui/Select.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { SwitchField } from '../page/SwitchField.tsx'
import { SearchLimits } from './SearchLimits.tsx'
import { SearchSummary } from './SearchSummary.tsx'
import { findSearchProvider, searchProviders } from './search-providers.ts'
import { TestSearch } from './TestSearch.tsx'

export function WebSearchPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  // The panel itself follows only the switch; edits to the other settings render the parts that
  // read them.
  const isOn = useSettingsStore((state) => state.webSearchEnabled)
  // Switching off writes webSearchEnabled alone and takes the other parts off the page. This code
  // does not clear the provider, key or limits.
  return (
    <>
      <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
      <SwitchField
        label={t('enable')}
        description={t('enableDesc')}
        checked={isOn}
        onCheckedChange={(webSearchEnabled) =>
          useSettingsStore.getState().updateSettings({ webSearchEnabled })
        }
      />
      {isOn && (
        <>
          <hr className="my-5 border-line" />
          <div className="ui-form">
            <ProviderFields />
            <SearchLimits />
            <TestSearch />
          </div>
          <SearchSummary />
        </>
      )}
    </>
  )
}

/**
 * Choosing a provider writes only webSearchProvider. The key field is bound to the one
 * webSearchApiKey, whichever provider is chosen.
 */
function ProviderFields() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  const { webSearchProvider, webSearchApiKey, updateSettings } = useSettingsStore()
  // If the stored value is not in the table, this is undefined: the select gets no value to show,
  // and the key field is absent.
  const provider = findSearchProvider(webSearchProvider)
  return (
    <>
      <Field label={t('provider')} description={t('providerDesc')}>
        {(control) => (
          <Select
            {...control}
            value={provider?.value}
            options={searchProviders.map(({ value, label }) => ({
              value,
              label,
              description: t(`describe.${value}`),
            }))}
            placeholder={t('selectProvider')}
            onValueChange={(value) => updateSettings({ webSearchProvider: value })}
          />
        )}
      </Field>
      {provider?.needsKey && (
        <Field label={t('apiKey')} description={t('apiKeyDesc')}>
          {(control) => (
            <PasswordInput
              {...control}
              value={webSearchApiKey}
              placeholder={t('apiKeyPlaceholder')}
              // Copied from a web page, a key often comes with the blanks around it.
              onChange={({ target }) => updateSettings({ webSearchApiKey: target.value.trim() })}
            />
          )}
        </Field>
      )}
    </>
  )
}
