import type { AgentInfo } from '#shared/services/agents.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import type { Session } from '../../stores/chat/session.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { untilLoaded } from '../../stores/when-loaded.ts'
import { type ModelWish, requireTurnModel } from '../agent/turn-model.ts'

/**
 * The model that the job names, or that of the conversation in which it was made. Fails with a sentence that says what is
 * missing.
 */
export async function chooseJobModel(
  wish: string | undefined,
  maker: Session | undefined,
  agent: AgentInfo,
): Promise<ProviderConfig> {
  for (const store of [useProviderStore, useSettingsStore]) await untilLoaded(store)
  const modelId = wish ?? (maker ? undefined : agent.model)
  const { config } = await requireTurnModel(maker, modelId ? findOwner(modelId, maker) : {})
  const { systemPrompt, temperature } = agent
  return { ...config, systemPrompt, ...(temperature !== undefined && { temperature }) }
}

/** Finds the provider that has the model. Any other would refuse it, every morning anew. */
function findOwner(modelId: string, maker: Session | undefined): ModelWish {
  const store = useProviderStore.getState()
  const nearest = [maker?.providerId, store.activeProviderId, ...store.providers.map(({ id }) => id)]
  const owner = nearest
    .map((id) => findUsable(store, id))
    .find((provider) => provider?.models.some(({ id }) => id === modelId))
  if (owner) return { providerId: owner.id, modelId }
  console.warn(`[CronAgent] No provider has the model ${modelId}; the active one takes its place`)
  return {}
}
