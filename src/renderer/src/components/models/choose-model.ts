import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** For all that is asked from now on, and for the conversation on screen, or yet to begin, whenever it is shown again. */
export function chooseModel(providerId: string, modelId: string): void {
  useProviderStore.getState().chooseModel(providerId, modelId)
  const { activeSessionId, updateSessionModel, chooseForNextSession } = useChatStore.getState()
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
  else chooseForNextSession({ providerId, modelId })
}
