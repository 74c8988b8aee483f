/**
 * The configured model providers, their models and the user's choices among them. `config.json` keeps all of
 * it but the keys and tokens, which live in the system's protected storage.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { immer } from 'zustand/middleware/immer'
import type { ProviderConfig } from '../base/api/provider.ts'
import { configStorage } from '../base/ipc/ipc-storage.ts'
import { keepSecretsApart } from '../base/ipc/secrets/keep-apart.ts'
import {
  chooseModel,
  chooseSpeechProvider,
  chooseTranslationProvider,
  dropProvider,
  findProvider,
  findUsable,
  type ProviderState,
  settleChoice,
} from './provider/choices.ts'
import { editModel, newModel, noteRemovedModels } from './provider/model-edits.ts'
import { mergeBuiltinPresets } from './provider/preset-merge.ts'
import { builtinProviderPresets } from './provider/presets.ts'
import type { ModelFields, ModelRecord, ProviderRecord } from './provider/records.ts'
import { createProviderConfig } from './provider/request-config.ts'
import { checkStoredState } from './provider/stored-state.ts'

interface ProviderActions {
  addProvider(provider: ProviderRecord): void
  /** A field that the patch holds as undefined is removed. */
  updateProvider(id: string, patch: Partial<ProviderRecord>): void
  removeProvider(id: string): void
  toggleProviderEnabled(id: string): void

  /**
   * For a model that the user adds by hand. Neither the preset nor the service's list takes it away again, nor what
   * `updateModel` has changed.
   */
  addModel(providerId: string, modelId: string, fields: ModelFields): void
  updateModel(providerId: string, modelId: string, patch: ModelFields): void
  removeModel(providerId: string, modelId: string): void
  toggleModelEnabled(providerId: string, modelId: string): void
  /**
   * Replaces the provider's models by exactly these. Those that must stay, such as the user's own, have to be among them.
   */
  setProviderModels(providerId: string, models: ModelRecord[]): void

  /** Without `modelId`, the provider's default model is chosen. */
  chooseModel(providerId: string, modelId?: string): void
  setActiveFastModel(modelId: string): void
  setActiveTranslationProvider(id: string): void
  setActiveTranslationModel(modelId: string): void
  setActiveSpeechProvider(id: string): void
  setActiveSpeechModel(modelId: string): void
}

/** A provider that is switched off counts as none. */
interface ProviderGetters {
  getActiveProvider(): ProviderRecord | null
  getActiveModelConfig(): ModelRecord | null
  getActiveProviderConfig(): ProviderConfig | null
  getProviderConfigById(providerId: string, modelId: string): ProviderConfig | null
  getSpeechProviderConfig(): ProviderConfig | null
}

export type ProviderStore = ProviderState & ProviderActions & ProviderGetters

const secrets = keepSecretsApart<ProviderState>(configStorage, {
  owners: ({ providers }) => providers.map((provider) => [provider.id, provider]),
  fields: ['apiKey', 'oauth.accessToken', 'oauth.refreshToken', 'channel.appToken', 'channel.accessToken'],
  check: checkStoredState,
  // An earlier version may have left a provider chosen that the user had switched off.
  settle: (state) => {
    if (!findUsable(state, state.activeProviderId)) settleChoice(state)
  },
})

export const useProviderStore = create<ProviderStore>()(
  persist(
    immer((set, get) => {
      const changeProvider = (id: string, change: (provider: ProviderRecord) => void) =>
        set((state) => {
          const provider = findProvider(state, id)
          if (provider) change(provider)
        })
      const changeAndSettle = (id: string, change: (provider: ProviderRecord) => void) =>
        set((state) => {
          const provider = findProvider(state, id)
          if (!provider) return
          change(provider)
          settleChoice(state)
        })
      const changeModels = (providerId: string, modelId: string, change: (model: ModelRecord) => void) =>
        changeAndSettle(providerId, ({ models }) => {
          for (const model of models) if (model.id === modelId) change(model)
        })
      const changeList = (providerId: string, change: (provider: ProviderRecord) => ModelRecord[]) =>
        changeAndSettle(providerId, (provider) => {
          provider.models = change(provider)
          noteRemovedModels(provider)
        })

      return {
        providers: [],
        activeProviderId: null,
        activeModelId: '',
        activeFastModelId: '',
        activeTranslationProviderId: null,
        activeTranslationModelId: '',
        activeSpeechProviderId: null,
        activeSpeechModelId: '',
        _migrated: false,

        addProvider: (provider) => set(({ providers }) => void providers.push(provider)),
        updateProvider: (id, patch) => changeProvider(id, (provider) => applyPatch(provider, patch)),
        removeProvider: (id) => set((state) => dropProvider(state, id)),
        toggleProviderEnabled: (id) =>
          changeAndSettle(id, (provider) => {
            provider.enabled = !provider.enabled
          }),

        addModel: (providerId, modelId, fields) =>
          changeList(providerId, (provider) => [...provider.models, newModel(provider, modelId, fields)]),
        updateModel: (providerId, modelId, patch) =>
          changeModels(providerId, modelId, (model) => editModel(model, patch)),
        removeModel: (providerId, modelId) =>
          changeList(providerId, ({ models }) => models.filter(({ id }) => id !== modelId)),
        toggleModelEnabled: (providerId, modelId) =>
          changeModels(providerId, modelId, (model) => {
            model.enabled = !model.enabled
          }),
        setProviderModels: (providerId, models) => changeList(providerId, () => models),

        chooseModel: (providerId, modelId) => set((state) => chooseModel(state, providerId, modelId)),
        setActiveFastModel: (activeFastModelId) => set({ activeFastModelId }),
        setActiveTranslationProvider: (id) => set((state) => chooseTranslationProvider(state, id)),
        setActiveTranslationModel: (activeTranslationModelId) => set({ activeTranslationModelId }),
        setActiveSpeechProvider: (id) => set((state) => chooseSpeechProvider(state, id)),
        setActiveSpeechModel: (activeSpeechModelId) => set({ activeSpeechModelId }),

        getActiveProvider: () => findUsable(get(), get().activeProviderId) ?? null,
        getActiveModelConfig: () =>
          get()
            .getActiveProvider()
            ?.models.find(({ id }) => id === get().activeModelId) ?? null,
        getActiveProviderConfig() {
          const provider = get().getActiveProvider()
          return provider && createProviderConfig(provider, get().activeModelId)
        },
        getProviderConfigById(providerId, modelId) {
          const provider = findUsable(get(), providerId)
          return provider ? createProviderConfig(provider, modelId) : null
        },
        getSpeechProviderConfig() {
          const { activeSpeechProviderId, activeSpeechModelId, getProviderConfigById } = get()
          if (!activeSpeechProviderId || !activeSpeechModelId) return null
          return getProviderConfigById(activeSpeechProviderId, activeSpeechModelId)
        },
      }
    }),
    {
      name: 'Zenthari-providers',
      skipHydration: true,
      storage: secrets.storage,
      // The whole store is passed on, since its actions and getters are lost in JSON.
      partialize: (store): ProviderState => store,
    },
  ),
)

/** Settles once the stored providers are here with their keys, as far as the protected storage hands them out. */
export const recallProviderSecrets = secrets.attach(useProviderStore)

/** Brings the stored providers up to date with the presets, now or as soon as they are loaded. */
export function initProviderStore(): void {
  const ensureBuiltinPresets = () => {
    const state = useProviderStore.getState()
    const merged = mergeBuiltinPresets(state, builtinProviderPresets)
    if (merged !== state) useProviderStore.setState(merged)
  }
  if (useProviderStore.persist.hasHydrated()) ensureBuiltinPresets()
  useProviderStore.persist.onFinishHydration(ensureBuiltinPresets)
}

function applyPatch<Value extends object>(record: Value, patch: Partial<Value>): void {
  for (const key of Object.keys(patch) as (keyof Value)[]) {
    if (patch[key] === undefined) delete record[key]
    else record[key] = patch[key] as Value[typeof key]
  }
}
