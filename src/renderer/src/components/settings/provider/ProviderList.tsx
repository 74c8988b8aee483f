import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { ProviderIcon } from '../../chat/icons/ModelIcon.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { SearchInput } from '../../ui/SearchInput.tsx'
import { walkRows } from '../page/walk-rows.ts'
import { AddProviderDialog } from './AddProviderDialog.tsx'

interface ProviderListProps {
  providers: ProviderRecord[]
  selectedId: string | undefined
  onSelect(id: string): void
}

/** The search hides rows, never the provider that is being configured. */
export function ProviderList({ providers, selectedId, onSelect }: ProviderListProps) {
  const { t } = useTranslation('settings')
  const [search, setSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  const found = providers.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()))
  const groups = [
    { heading: t('provider.enabled'), rows: found.filter(({ enabled }) => enabled) },
    { heading: t('provider.disabled'), rows: found.filter(({ enabled }) => !enabled) },
  ].filter(({ rows }) => rows.length > 0)
  const reachable = found.find(({ id }) => id === selectedId) ?? groups[0]?.rows[0]

  return (
    <div className="config-list">
      <div className="flex gap-1 pt-3 pr-2 pb-1">
        <SearchInput label={t('provider.searchProviders')} value={search} onValueChange={setSearch} />
        <IconButton label={t('provider.addCustomProvider')} icon={<Plus />} onClick={() => setAdding(true)} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it */}
      <div className="min-h-0 flex-1 overflow-y-auto pr-2 pb-3" onKeyDown={walkRows}>
        {groups.map(({ heading, rows }) => (
          <section key={heading} aria-label={heading}>
            <h3>{heading}</h3>
            {rows.map((provider) => (
              <ListRow
                key={provider.id}
                icon={<ProviderIcon builtinId={provider.builtinId} size={16} />}
                title={provider.name}
                isCurrent={provider.id === selectedId}
                isOff={!provider.enabled}
                end={provider.enabled && <i className="config-dot" />}
                tabIndex={provider === reachable ? 0 : -1}
                onChoose={() => onSelect(provider.id)}
              />
            ))}
          </section>
        ))}
      </div>
      <AddProviderDialog open={isAdding} onOpenChange={setAdding} />
    </div>
  )
}
