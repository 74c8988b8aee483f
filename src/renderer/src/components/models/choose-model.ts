import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** Chooses the model for all requests from now on. The conversation on screen, or the one yet to begin, remembers it. */
export function chooseModel(providerId: string, modelId: string): void {
  useProviderStore.getState().chooseModel(providerId, modelId)
  const { activeSessionId, getActiveSession, updateSessionModel, chooseForNextSession } =
    useChatStore.getState()
  // A bot's conversation keeps the bot's model, since that one answers the people in its chat.
  if (getActiveSession()?.pluginId) return
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
  else chooseForNextSession({ providerId, modelId })
}

/** Chooses the model for all chats of the bot. */
export function chooseBotModel(botId: string, providerId: string, modelId: string): void {
  usePluginStore
    .getState()
    .updatePlugin(botId, { providerId, model: modelId })
    .catch((error) => toast.error(errorMessage(error)))
}
