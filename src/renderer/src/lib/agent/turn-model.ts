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

/** The model that is wanted in place of the session's own. A `modelId` alone names a model of the session's provider. */
export interface ModelWish {
  providerId?: string | undefined
  modelId?: string | undefined
}

/** Tells nobody about a refusal: the caller passes it on to the user, to a chat or to the record of a job. */
export async function prepareTurnModel(
  session: Session | undefined,
  wish: ModelWish = {},
): Promise<TurnModel | { refused: ModelRefusal }> {
  // Which provider takes the place of one that is switched off is known only once the keys are loaded.
  if (!useProviderStore.getState().getActiveProvider()) await recallProviderSecrets()
  const { providerId, modelId } = chooseModel(session, wish)
  const findProvider = () => findUsable(useProviderStore.getState(), providerId)
  const chosen = findProvider()
  if (!chosen && findBotsChoice(session)) return { refused: BOTS_PROVIDER_OFF }
  if (!chosen) return readLegacyModel() ?? { refused: NO_PROVIDER }
  const isReady = await ensureProviderAuthReady(chosen.id)
  // A provider with neither address nor sign-in has never been set up.
  if (!hasAddress(chosen)) return { refused: isReady ? NO_ADDRESS : NO_PROVIDER }
  if (!isReady) {
    // The sign-in has ended, though the settings still call the provider connected.
    const hint = isSignedIn(chosen) ? 'ended' : (chosen.authMode ?? 'apiKey')
    return { refused: { reason: 'signInMissing', hint: session?.pluginId ? 'ofSession' : hint } }
  }

  // The provider is read again, since its sign-in may have been renewed.
  const provider = findProvider() ?? chosen
  const id = modelId || resolveProviderDefaultModelId(provider)
  const model = provider.models.find((candidate) => candidate.id === id)
  const config = useProviderStore.getState().getProviderConfigById(provider.id, id)
  // The provider was removed in the meantime.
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

/** For agents that work on another's behalf: a refusal is thrown, as the reason of their failure. */
export async function requireTurnModel(session: Session | undefined, wish?: ModelWish): Promise<TurnModel> {
  const model = await prepareTurnModel(session, wish)
  if (!('refused' in model)) return model
  const { title, description } = describeRefusal(model.refused)
  throw new Error(`${title}: ${description}`)
}

/**
 * The model that a bot's owner has chosen. He decides who reads the words of its chats: no other provider takes the place of
 * one that is off or gone.
 */
function findBotsChoice(session: Session | undefined): ModelWish | undefined {
  if (!session?.pluginId) return undefined
  const bot = findPlugin(session.pluginId)
  // Right after the start, the bots may not be loaded yet, but the conversation has stored the model that was chosen.
  const { providerId, model } = bot ?? { providerId: session.providerId, model: session.modelId }
  return providerId ? { providerId, modelId: model ?? undefined } : undefined
}

/**
 * The conversation on screen gets the active model. One that goes on in the background, with a message that had to wait,
 * keeps its own, whatever the user has chosen elsewhere meanwhile. If its provider was switched off, the active one answers.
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
  // A wished `modelId` that comes with another provider does not count: this provider would not know the model.
  return { ...choice, modelId: (!wish.providerId && wish.modelId) || modelId }
}

/** The only model that an early version kept in the settings. It is used for as long as no provider is set up. */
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
