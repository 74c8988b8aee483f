/** What the provider dialog asks for, whether that can work, and what saving it changes. */
import { nanoid } from 'nanoid'
import type { ProviderType } from '../../lib/api/provider.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { ProviderState } from '../../stores/provider/choices.ts'
import type { ProviderRecord } from '../../stores/provider/records.ts'
import {
  resolveProviderDefaultModelId,
  resolveProviderFastModelId,
} from '../../stores/provider/request-config.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

export const NEW_PROVIDER = 'new'

/**
 * Only what the user has entered. The rest comes from the store each time: a key may arrive there while the
 * dialog is open, and the field that was empty before must not erase it.
 */
export interface ProviderDraft {
  /** Empty until one is chosen. */
  providerId: string
  type?: ProviderType
  baseUrl?: string
  apiKey?: string
  modelId?: string
  /** The id is typed, since the provider's list lacks it. */
  isNewModel?: boolean
}

export type ProviderChoice = ReturnType<typeof completeDraft>

/** The default provider has no address yet, so that a new user starts with none. */
export function startDraft({ providers, activeProviderId }: ProviderState): ProviderDraft {
  const active = providers.find(({ id }) => id === activeProviderId)
  return { providerId: active && isAddress(active.baseUrl) ? active.id : '' }
}

export function completeDraft(state: ProviderState, draft: ProviderDraft) {
  const provider = state.providers.find(({ id }) => id === draft.providerId)
  const models = provider?.models.filter(({ enabled, category }) => enabled && category !== 'speech') ?? []
  const isActive =
    provider?.id === state.activeProviderId && models.some(({ id }) => id === state.activeModelId)
  const defaultModelId = provider ? resolveProviderDefaultModelId(provider) : ''
  return {
    provider,
    // The user knows whether a service of their own wants a key; the others either do or sign in otherwise.
    takesKey: !provider?.builtinId || (signsInByKey(provider) && provider.requiresApiKey !== false),
    models,
    isNewModel: draft.isNewModel ?? models.length === 0,
    type: draft.type ?? provider?.type ?? 'openai-chat',
    baseUrl: draft.baseUrl ?? (provider && isAddress(provider.baseUrl) ? provider.baseUrl : ''),
    apiKey: draft.apiKey ?? provider?.apiKey ?? '',
    modelId: draft.modelId ?? (isActive ? state.activeModelId : defaultModelId),
  }
}

/** The others have a sign-in of their own, which this dialog cannot do. */
export function signsInByKey({ authMode = 'apiKey' }: ProviderRecord): boolean {
  return authMode === 'apiKey'
}

export function findProblems({ provider, takesKey, baseUrl, apiKey, modelId }: ProviderChoice) {
  const key = apiKey.trim()
  return {
    baseUrl: !isAddress(baseUrl),
    apiKey: key
      ? !/^[!-~]+$/.test(key) && 'invalidApiKey'
      : takesKey && provider?.builtinId !== undefined && 'noApiKey',
    modelId: !modelId.trim(),
  } as const
}

/** ".example" stands for an address that nobody knows. */
function isAddress(text: string): boolean {
  const url = URL.parse(text.trim())
  return url !== null && /^https?:$/.test(url.protocol) && !url.hostname.endsWith('.example')
}

export function saveChoice(choice: ProviderChoice): void {
  const store = useProviderStore.getState()
  const modelId = choice.modelId.trim()
  const apiKey = choice.apiKey.trim()
  const connection = {
    apiKey,
    // Documentation often gives the address of a single operation.
    baseUrl: choice.baseUrl.trim().replace(/\/(chat\/completions|responses)\/*$/, ''),
    enabled: true,
    requiresApiKey: choice.provider?.requiresApiKey || apiKey !== '',
  }
  const providerId = choice.provider?.id ?? nanoid()
  if (choice.provider) store.updateProvider(providerId, connection)
  else {
    const name = new URL(connection.baseUrl).host
    store.addProvider({
      ...connection,
      id: providerId,
      name,
      type: choice.type,
      models: [],
      createdAt: Date.now(),
    })
  }
  if (!choice.provider?.models.some(({ id }) => id === modelId)) {
    store.addModel(providerId, { id: modelId, name: modelId, enabled: true })
  }

  store.setActiveProvider(providerId)
  // Choosing a provider also chooses its default model, so the model comes after it.
  store.setActiveModel(modelId)
  const { providers, activeFastModelId, activeTranslationProviderId } = useProviderStore.getState()
  const provider = providers.find(({ id }) => id === providerId)
  if (provider && !provider.models.some(({ id }) => id === activeFastModelId)) {
    store.setActiveFastModel(resolveProviderFastModelId(provider))
  }
  const translator = providers.find(({ id }) => id === activeTranslationProviderId)
  if (!translator || !isAddress(translator.baseUrl)) {
    store.setActiveTranslationProvider(providerId)
    store.setActiveTranslationModel(modelId)
  }

  const { activeSessionId, updateSessionModel } = useChatStore.getState()
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
}
