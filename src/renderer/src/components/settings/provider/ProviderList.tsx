/*
 * Fits the providers into the general `ConfigList` and adds the dialog for a new one. Each entry
 * carries the name to show, while the search looks through all the texts that `providerNames`
 * gives. A dot marks the providers that can answer. The selection belongs to the parent; only the
 * open dialog is state of this component.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { canAnswer } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { providerNames, shownProviderName } from '../../../stores/provider/shown-name.ts'
import { ProviderIcon } from '../../models/icons/ModelIcon.tsx'
import { ConfigList } from '../page/ConfigList.tsx'
import { AddProviderDialog } from './AddProviderDialog.tsx'

interface ProviderListProps {
  providers: ProviderRecord[]
  /**
   * Undefined while nothing is chosen, or once the chosen provider is gone.
   */
  selectedId: string | undefined
  /**
   * Called for a choice in the list and also by the dialog for a provider just added, which may
   * not be in the `providers` of the last render yet.
   */
  onSelect(id: string): void
}

export function ProviderList({ providers, selectedId, onSelect }: ProviderListProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'provider' })
  const [isAdding, setAdding] = useState(false)
  return (
    <>
      <ConfigList
        entries={providers.map((provider) => ({ ...provider, name: shownProviderName(provider) }))}
        searchedTexts={(provider) => providerNames(provider)}
        selectedId={selectedId}
        onSelect={onSelect}
        onAdd={() => setAdding(true)}
        texts={{
          search: t('searchProviders'),
          add: t('addCustomProvider'),
          enabled: t('enabled'),
          disabled: t('disabled'),
        }}
        icon={({ builtinId }) => <ProviderIcon builtinId={builtinId} size={16} />}
        state={(provider) => canAnswer(provider) && <i className="config-dot" />}
      />
      <AddProviderDialog open={isAdding} onOpenChange={setAdding} onAdd={onSelect} />
    </>
  )
}
