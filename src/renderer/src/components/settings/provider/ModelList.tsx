/*
 * Shows a provider's models with a search, a button that fetches them from the service, and the
 * dialogs for adding, editing and setting up thinking. The models come in through `provider` and
 * changes go to the store, from where the parent hands down a new record. The search, the open
 * dialogs and the records being edited are local state. The mark for a running fetch is shared
 * through `useConnectionWork`, so it outlives this component.
 */
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ModelRecord, ProviderRecord } from '../../../stores/provider/records.ts'
import { resolveRequestType } from '../../../stores/provider/request-config.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SearchInput } from '../../ui/SearchInput.tsx'
import { ModelFormDialog } from '../model/ModelFormDialog.tsx'
import { ThinkingConfigDialog } from '../model/ThinkingConfigDialog.tsx'
import { useConnectionWork } from './connection/connection-work.ts'
import { handleFetchModels } from './connection/fetch-models.ts'
import { ModelRow } from './ModelRow.tsx'

/** The search and the form for a new model keep what was typed when another provider is chosen. */
export function ModelList({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const { id, models } = provider
  // Works from an id alone, since the form asks about ids that the user is still typing and that
  // no stored model has yet.
  const formatOf = (modelId: string) => resolveRequestType(provider, { id: modelId })
  // The selector gives a boolean, so a fetch for another provider doesn't render this list again.
  // `whileMarked` takes the mark away even when the fetch fails, so the button can't stay busy.
  const isFetching = useConnectionWork(({ fetching }) => fetching.includes(id))
  const [search, setSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  // The record as it was when its button was pressed, not a live one; undefined means that the
  // dialog is closed. Closing unmounts the dialog, so the next model starts with a fresh form.
  // `thinking` works the same way, while the form for a new model stays mounted and is only
  // hidden.
  const [edited, setEdited] = useState<ModelRecord>()
  const [thinking, setThinking] = useState<ModelRecord>()
  // Read without a subscription: these are actions, and the data to draw comes through `provider`.
  const { addModel, updateModel } = useProviderStore.getState()
  const wanted = search.toLowerCase()
  // The line break keeps a search from matching across the end of the name and the start of the
  // id: with the name 'Mini' and the id 'gpt', 'igpt' finds nothing. An empty search is part of
  // every text and so finds all models.
  const found = models.filter((model) => `${model.name}\n${model.id}`.toLowerCase().includes(wanted))

  return (
    <div className="models">
      <header>
        <div className="flex-1 whitespace-nowrap">
          <h4>{t('provider.modelList')}</h4>
          <small>
            {t('provider.modelCount', {
              count: models.length,
              total: models.length,
              enabled: models.filter(({ enabled }) => enabled).length,
            })}
          </small>
        </div>
        {models.length > 0 && (
          <SearchInput
            className="min-w-24 flex-[0_1_168px]"
            label={t('provider.searchModels')}
            value={search}
            onValueChange={setSearch}
          />
        )}
        <Button icon={<RefreshCw />} busy={isFetching} onClick={() => void handleFetchModels(provider)}>
          {t('provider.fetchModels')}
        </Button>
        <IconButton label={t('provider.addModel')} icon={<Plus />} onClick={() => setAdding(true)} />
      </header>
      {found.length > 0 ? (
        <ul>
          {found.map((model) => (
            <ModelRow
              key={model.id}
              providerId={id}
              builtinId={provider.builtinId}
              model={model}
              onEdit={setEdited}
              onEditThinking={setThinking}
            />
          ))}
        </ul>
      ) : (
        <EmptyState title={models.length > 0 ? t('provider.noMatchResults') : t('provider.noModels')} />
      )}

      <ModelFormDialog
        open={isAdding}
        onOpenChange={setAdding}
        formatOf={formatOf}
        takenIds={models.map((model) => model.id)}
        onSave={(modelId, fields) => addModel(id, modelId, fields)}
      />
      {edited && (
        <ModelFormDialog
          open
          onOpenChange={() => setEdited(undefined)}
          formatOf={formatOf}
          initial={edited}
          onSave={(modelId, changes) => updateModel(id, modelId, changes)}
        />
      )}
      {thinking && (
        <ThinkingConfigDialog
          model={thinking}
          onClose={() => setThinking(undefined)}
          onSave={(thinkingConfig) => {
            // Both fields are saved in one update, so the flag always agrees with the config:
            // undefined gives false, and a config gives true, even one with nothing in it.
            const supportsThinking = thinkingConfig !== undefined
            updateModel(id, thinking.id, { supportsThinking, thinkingConfig })
          }}
        />
      )}
    </div>
  )
}
