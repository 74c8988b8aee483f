import { useChatStore } from '../../../stores/chat-store.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'

/** The conversation on the screen keeps the choice too: it would bring its former model back when shown again. */
export function chooseModel(providerId: string, modelId: string): void {
  const { activeProviderId, setActiveProvider, setActiveModel } = useProviderStore.getState()
  // Choosing a provider also chooses its default model, so the model comes after it.
  if (providerId !== activeProviderId) setActiveProvider(providerId)
  setActiveModel(modelId)
  const { activeSessionId, updateSessionModel } = useChatStore.getState()
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
}
