/*
 * Draws a searchable list of the enabled providers with their enabled models, and reports a choice
 * to the caller. Providers that can answer, and the chosen one, show their models; the other
 * enabled ones stand below as single entries that lead to their settings. With no provider
 * enabled, a button to the settings takes the place of the list. Both ways out call onDone, so
 * that the caller can close what holds the list.
 */
import { Check, Settings } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { canAnswer } from '../../stores/provider/readiness.ts'
import type { ModelRecord, ProviderRecord } from '../../stores/provider/records.ts'
import { providerNames, shownProviderName } from '../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button } from '../ui/Button.tsx'
import { CommandGroup, CommandItem, CommandList } from '../ui/Command.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { ModelIcon, ProviderIcon } from './icons/ModelIcon.tsx'
import { modelDisplayName } from './short-name.ts'

interface ModelListProps {
  /**
   * Both ids must match for a model to be marked as active; while either is missing, none is
   * marked.
   */
  chosen: { providerId: string | null | undefined; modelId: string | undefined }
  onChoose(providerId: string, modelId: string): void
  /** Called when the user has chosen a model or goes to the settings. */
  onDone(): void
  /** Stands above the models. */
  children?: ReactNode
}

/** The models of all providers that are in use, found by typing. */
export function ModelList({ chosen, onChoose, onDone, children }: ModelListProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'topbar' })
  const { t: settings } = useTranslation('settings')
  // The whole array is read here and filtered outside the selector, since a selector that made a
  // new array each time would look like a change each time.
  const allProviders = useProviderStore((state) => state.providers)
  const enabled = allProviders.filter((provider) => provider.enabled)
  // The chosen provider keeps its models in the list even when it cannot answer, as long as it is
  // enabled.
  const isOffered = (provider: ProviderRecord) => canAnswer(provider) || provider.id === chosen.providerId
  // Some providers are on from the start, with dozens of models, and most users have an account with none of them.
  const providers = enabled.filter(isOffered)
  const others = enabled.filter((provider) => !isOffered(provider))
  // Without an id the settings open on the provider page with no provider named.
  const configure = (providerId?: string) => {
    onDone()
    useUIStore.getState().openSettingsPage('provider', providerId)
  }

  // This return must stay below the hooks, which React needs in the same order at each render. It
  // leaves out the children too.
  if (!enabled.length) {
    return (
      <EmptyState
        title={t('noProviders')}
        action={
          <Button icon={<Settings aria-hidden />} onClick={() => configure()}>
            {settings('dialog.configureProviders')}
          </Button>
        }
      />
    )
  }

  const draw = (provider: ProviderRecord, model: ModelRecord) => {
    const isActive = provider.id === chosen.providerId && model.id === chosen.modelId
    const name = modelDisplayName(model)
    return (
      <CommandItem
        key={model.id}
        value={itemValue(provider.id, model.id)}
        keywords={[name, model.id, ...providerNames(provider)]}
        aria-checked={isActive}
        icon={
          isActive ? (
            <Check aria-hidden />
          ) : (
            <ModelIcon icon={model.icon} modelId={model.id} providerBuiltinId={provider.builtinId} />
          )
        }
        onSelect={() => {
          onChoose(provider.id, model.id)
          onDone()
        }}
      >
        {name}
      </CommandItem>
    )
  }
  return (
    <CommandList
      label={settings('provider.searchModels')}
      emptyText={settings('provider.noMatchResults')}
      defaultValue={itemValue(chosen.providerId ?? '', chosen.modelId ?? '')}
    >
      {children}
      {providers.map((provider) => {
        // This `enabled` is the model's own switch, not the list of providers above. A provider
        // with all its models off keeps its heading and shows a note under it.
        const models = provider.models.filter(({ enabled }) => enabled)
        return (
          <CommandGroup
            key={provider.id}
            heading={
              <span className="flex items-center gap-2">
                <ProviderIcon builtinId={provider.builtinId} size={16} />
                {shownProviderName(provider)}
              </span>
            }
          >
            {models.map((model) => draw(provider, model))}
            {!models.length && <p className="model-none">{t('noModels')}</p>}
          </CommandGroup>
        )
      })}
      {others.length > 0 && (
        <CommandGroup heading={t('notSetUp')}>
          {others.map((provider) => (
            <CommandItem
              key={provider.id}
              value={provider.id}
              keywords={[...providerNames(provider), ...provider.models.map(modelDisplayName)]}
              icon={<ProviderIcon builtinId={provider.builtinId} size={16} />}
              onSelect={() => configure(provider.id)}
            >
              {shownProviderName(provider)}
            </CommandItem>
          ))}
        </CommandGroup>
      )}
    </CommandList>
  )
}

/**
 * The provider id is part of the value because two providers may offer the same model id. The
 * entries and defaultValue must both be built by this function, or the chosen entry would not be
 * found.
 */
const itemValue = (providerId: string, modelId: string) => `${providerId} ${modelId}`
