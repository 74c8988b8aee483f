import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** For all that is asked from now on, and for the conversation on screen whenever it is shown again. */
export function chooseModel(providerId: string, modelId: string): void {
  const { activeProviderId, setActiveProvider, setActiveModel } = useProviderStore.getState()
  // Brings the provider's default model along, so it comes first.
  if (providerId !== activeProviderId) setActiveProvider(providerId)
  setActiveModel(modelId)
  const { activeSessionId, updateSessionModel } = useChatStore.getState()
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
}
