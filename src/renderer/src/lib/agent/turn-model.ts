/** Which model answers a session, and how it is asked. */
import { toast } from 'sonner'
import type { ProviderConfig, ProviderType } from '../../base/api/provider.ts'
import { effortFor } from '../../base/api/thinking.ts'
import type { enNotices } from '../../locales/en/notices.ts'
import { texts } from '../../locales/texts.ts'
import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { resolveProviderDefaultModelId } from '../../stores/provider/request-config.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { ensureProviderAuthReady } from '../provider-sign-in/provider-auth.ts'
import { getRunSteps } from './run-steps.ts'

export interface TurnModel {
  /** Without a system prompt. */
  config: ProviderConfig
  /** Absent when nobody knows how much the model can take in. */
  contextLength: number | undefined
}

/**
 * Tells the user when no model can be reached, and answers nothing then. Another model than the session's own is one of
 * the same provider.
 */
export async function prepareTurnModel(
  session: Session | undefined,
  otherModelId?: string,
): Promise<TurnModel | undefined> {
  const choice = chooseModel(session)
  const { providerId } = choice
  const modelId = otherModelId ?? choice.modelId
  const findProvider = () => useProviderStore.getState().providers.find(({ id }) => id === providerId)
  const chosen = findProvider()
  if (!chosen) return readLegacyModel() ?? refuse('keyMissing', 'noProvider')
  if (!(await ensureProviderAuthReady(chosen.id)))
    return refuse('signInMissing', session?.pluginId ? 'ofSession' : (chosen.authMode ?? 'apiKey'))

  // Read again: the sign-in may have been renewed.
  const provider = findProvider() ?? chosen
  const id = modelId || resolveProviderDefaultModelId(provider)
  const model = provider.models.find((candidate) => candidate.id === id)
  const config = useProviderStore.getState().getProviderConfigById(provider.id, id)
  if (!config) return undefined
  const { maxTokens, thinkingEnabled, reasoningEffort } = useSettingsStore.getState()
  const thinkingConfig = model?.thinkingConfig
  return {
    config: {
      ...config,
      ...readGenerationSettings(),
      maxTokens: Math.min(maxTokens, model?.maxOutputTokens || maxTokens),
      thinkingEnabled: thinkingEnabled && thinkingConfig !== undefined,
      reasoningEffort: effortFor(thinkingConfig, reasoningEffort),
      ...(thinkingConfig && { thinkingConfig }),
    },
    contextLength: model?.contextLength,
  }
}

/**
 * On the screen the session has the active model. One that goes on in the background, with a message that had to
 * wait, keeps its own, whatever the user has chosen elsewhere meanwhile.
 */
function chooseModel(session: Session | undefined): {
  providerId: string | null
  modelId?: string | undefined
} {
  const { providers, activeProviderId, activeModelId } = useProviderStore.getState()
  const active = { providerId: activeProviderId, modelId: activeModelId }
  if (!session) return active
  for (const step of getRunSteps()) {
    const choice = step.chooseModel?.(session)
    if (choice) return choice
  }
  const isElsewhere = session.pluginId || session.id !== useChatStore.getState().activeSessionId
  const isKnown = providers.some(({ id }) => id === session.providerId)
  return isElsewhere && isKnown
    ? { providerId: session.providerId ?? null, modelId: session.modelId }
    : active
}

/** The one model of an early version, for as long as no provider is set up. */
function readLegacyModel(): TurnModel | undefined {
  const { apiKey, provider, baseUrl, model, maxTokens } = useSettingsStore.getState()
  if (!apiKey) return undefined
  const config = { type: provider as ProviderType, apiKey, model, ...(baseUrl && { baseUrl }) }
  return { config: { ...config, ...readGenerationSettings(), maxTokens }, contextLength: undefined }
}

function readGenerationSettings(): Pick<ProviderConfig, 'temperature' | 'reasoningEffort'> {
  const { temperature, reasoningEffort } = useSettingsStore.getState()
  return { temperature, reasoningEffort }
}

function refuse(
  reason: 'keyMissing' | 'signInMissing',
  hint: keyof typeof enNotices.signIn.hints,
): undefined {
  const title = texts.t(`signIn.${reason}`, { ns: 'notices' })
  const description = texts.t(`signIn.hints.${hint}`, { ns: 'notices' })
  const label = texts.t('dialog.configureProviders', { ns: 'settings' })
  const onClick = () => useUIStore.getState().openSettingsPage('provider')
  toast.error(title, { description, action: { label, onClick } })
}
