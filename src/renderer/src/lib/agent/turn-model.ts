import type { ProviderConfig, ProviderType } from '../../base/api/provider.ts'
import { effortFor } from '../../base/api/thinking.ts'
import { findPlugin } from '../../stores/bot-store.ts'
import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import { hasAddress, isSignedIn } from '../../stores/provider/readiness.ts'
import { resolveChosenModelId, resolveProviderDefaultModelId } from '../../stores/provider/request-config.ts'
import { recallProviderSecrets, useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { ensureProviderAuthReady } from '../provider-sign-in/provider-auth.ts'
import { describeRefusal, type ModelRefusal } from './model-refusal.ts'

export interface TurnModel {
  /** Without a system prompt. */
  config: ProviderConfig
}

const NO_PROVIDER: ModelRefusal = { reason: 'noProvider', hint: 'noProvider' }
const BOTS_PROVIDER_OFF: ModelRefusal = { reason: 'botsProviderOff', hint: 'replyModel' }
const NO_ADDRESS: ModelRefusal = { reason: 'addressMissing', hint: 'address' }

/** In place of what the session would choose. A model alone is one of the same provider. */
export interface ModelWish {
  providerId?: string | undefined
  modelId?: string | undefined
}

/** Whoever asks tells the refusal on: to the user, to a chat, to the record of a job. */
export async function prepareTurnModel(
  session: Session | undefined,
  wish: ModelWish = {},
): Promise<TurnModel | { refused: ModelRefusal }> {
  // With the keys comes what takes the place of a provider that is off.
  if (!useProviderStore.getState().getActiveProvider()) await recallProviderSecrets()
  const { providerId, modelId } = chooseModel(session, wish)
  const findProvider = () => findUsable(useProviderStore.getState(), providerId)
  const chosen = findProvider()
  if (!chosen && findBotsChoice(session)) return { refused: BOTS_PROVIDER_OFF }
  if (!chosen) return readLegacyModel() ?? { refused: NO_PROVIDER }
  const isReady = await ensureProviderAuthReady(chosen.id)
  // Who has given neither has not set it up.
  if (!hasAddress(chosen)) return { refused: isReady ? NO_ADDRESS : NO_PROVIDER }
  if (!isReady) {
    // The settings still call it connected.
    const hint = isSignedIn(chosen) ? 'ended' : (chosen.authMode ?? 'apiKey')
    return { refused: { reason: 'signInMissing', hint: session?.pluginId ? 'ofSession' : hint } }
  }

  // Read again: the sign-in may have been renewed.
  const provider = findProvider() ?? chosen
  const id = modelId || resolveProviderDefaultModelId(provider)
  const model = provider.models.find((candidate) => candidate.id === id)
  const config = useProviderStore.getState().getProviderConfigById(provider.id, id)
  // It was removed in the meantime.
  if (!config) return { refused: NO_PROVIDER }
  const { maxTokens, thinkingEnabled, reasoningEffort } = useSettingsStore.getState()
  const thinkingConfig = model?.thinkingConfig
  return {
    config: {
      ...config,
      ...readGenerationSettings(),
      maxTokens: Math.min(maxTokens, model?.maxOutputTokens || maxTokens),
      thinkingEnabled: thinkingEnabled && thinkingConfig !== undefined,
      reasoningEffort: effortFor(thinkingConfig, reasoningEffort),
    },
  }
}

/** For whoever works on another's behalf: the refusal becomes the reason of its failure. */
export async function requireTurnModel(session: Session | undefined, wish?: ModelWish): Promise<TurnModel> {
  const model = await prepareTurnModel(session, wish)
  if (!('refused' in model)) return model
  const { title, description } = describeRefusal(model.refused)
  throw new Error(`${title}: ${description}`)
}

/** Its owner has chosen to whom the words of its chats go: nobody takes the place of a provider that is off or gone. */
function findBotsChoice(session: Session | undefined): ModelWish | undefined {
  if (!session?.pluginId) return undefined
  const bot = findPlugin(session.pluginId)
  // Right after the start, only the conversation knows it.
  const { providerId, model } = bot ?? { providerId: session.providerId, model: session.modelId }
  return providerId ? { providerId, modelId: model ?? undefined } : undefined
}

/**
 * On the screen the session has the active model. One that goes on in the background, with a message that had to
 * wait, keeps its own, whatever the user has chosen elsewhere meanwhile. A provider that was switched off answers
 * nobody: the active one does.
 */
function chooseModel(session: Session | undefined, wish: ModelWish): ModelWish {
  const store = useProviderStore.getState()
  const isUsable = (choice: ModelWish | undefined) => findUsable(store, choice?.providerId) !== undefined
  const active = { providerId: store.activeProviderId ?? undefined, modelId: store.activeModelId }
  const isElsewhere = !session?.pluginId && session?.id !== useChatStore.getState().activeSessionId
  const choice = findBotsChoice(session) ?? (session && isElsewhere && isUsable(session) ? session : active)
  if (isUsable(wish)) return wish
  const provider = findUsable(store, choice.providerId)
  const modelId = provider && resolveChosenModelId(provider, choice.modelId)
  // That of another provider would be unknown to this one.
  return { ...choice, modelId: (!wish.providerId && wish.modelId) || modelId }
}

/** The one model of an early version, for as long as no provider is set up. */
function readLegacyModel(): TurnModel | undefined {
  const { apiKey, provider, baseUrl, model, maxTokens } = useSettingsStore.getState()
  if (!apiKey) return undefined
  const config = { type: provider as ProviderType, apiKey, model, ...(baseUrl && { baseUrl }) }
  return { config: { ...config, ...readGenerationSettings(), maxTokens } }
}

function readGenerationSettings(): Pick<ProviderConfig, 'temperature' | 'reasoningEffort'> {
  const { temperature, reasoningEffort } = useSettingsStore.getState()
  return { temperature, reasoningEffort }
}
