import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** For all that is asked from now on, and for the conversation on screen, or yet to begin, whenever it is shown again. */
export function chooseModel(providerId: string, modelId: string): void {
  useProviderStore.getState().chooseModel(providerId, modelId)
  const { activeSessionId, getActiveSession, updateSessionModel, chooseForNextSession } =
    useChatStore.getState()
  // People of a bot's chat are answered by the model of the bot.
  if (getActiveSession()?.pluginId) return
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
  else chooseForNextSession({ providerId, modelId })
}

/** For all chats of the bot. */
export function chooseBotModel(botId: string, providerId: string, modelId: string): void {
  usePluginStore
    .getState()
    .updatePlugin(botId, { providerId, model: modelId })
    .catch((error) => toast.error(errorMessage(error)))
}
