import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** For all that is asked from now on, and for the conversation on screen, or yet to begin, whenever it is shown again. */
export function chooseModel(providerId: string, modelId: string): void {
  useProviderStore.getState().chooseModel(providerId, modelId)
  const { activeSessionId, updateSessionModel, chooseForNextSession } = useChatStore.getState()
  // What is chosen for one chat of a bot answers all of them: it is the bot's model.
  const botId = findSession(useChatStore.getState(), activeSessionId)?.pluginId
  if (botId)
    usePluginStore
      .getState()
      .updatePlugin(botId, { providerId, model: modelId })
      .catch((error) => toast.error(errorMessage(error)))
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
  else chooseForNextSession({ providerId, modelId })
}
