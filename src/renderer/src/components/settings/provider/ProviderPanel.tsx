/*
 * Sets the list of providers beside the settings of the selected one. Only the id is held as
 * state; the record comes from the store, so edits made in the settings show in both columns.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { findLack } from '../../../stores/provider/readiness.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { ProviderConfigPanel } from './ProviderConfigPanel.tsx'
import { ProviderList } from './ProviderList.tsx'

export function ProviderPanel() {
  const { t } = useTranslation('settings')
  const providers = useProviderStore((state) => state.providers)
  // Runs once, when the panel mounts: an item named in the UI store wins over the provider in use.
  // Later changes of either don't move the selection.
  const [selectedId, setSelectedId] = useState(() => useUIStore.getState().settingsItem ?? findFirst())
  // The id of a removed provider finds nothing here, so the empty state shows without any
  // resetting.
  const selected = providers.find(({ id }) => id === selectedId)
  return (
    <>
      <PanelHeading title={t('provider.title')}>{t('provider.subtitle')}</PanelHeading>
      <div className="config-columns">
        <ProviderList providers={providers} selectedId={selected?.id} onSelect={setSelectedId} />
        {selected ? (
          <ProviderConfigPanel provider={selected} />
        ) : (
          <EmptyState
            title={t('provider.selectToConfig')}
            description={t('provider.selectToConfigHint')}
            className="flex-1"
          />
        )}
      </div>
    </>
  )
}

/** The provider in use. Before one is set up none is chosen, since only the user knows where they have an account. */
function findFirst(): string | undefined {
  const active = useProviderStore.getState().getActiveProvider()
  // Only the lack 'provider' leaves the selection empty. An active provider that lacks something
  // else is still opened.
  return active && findLack(active) !== 'provider' ? active.id : undefined
}
