import { useShallow } from 'zustand/react/shallow'
import { useChatStore } from '../../stores/chat-store.ts'
import { findProvider } from '../../stores/provider/choices.ts'
import { resolveChosenModelId } from '../../stores/provider/request-config.ts'
import { useProviderStore } from '../../stores/provider-store.ts'

/** The model that answers in the conversation on screen. The chats of a bot keep its model, whatever is chosen elsewhere. */
export function useAnsweringModel() {
  const ofBot = useChatStore(
    useShallow((state) => {
      const { pluginId, providerId, modelId } = state.getActiveSession() ?? {}
      return pluginId ? { providerId, modelId } : {}
    }),
  )
  return useProviderStore(
    useShallow((state) => {
      // While the bot's provider is off or gone, no other one takes its place.
      const own = ofBot.providerId ? findProvider(state, ofBot.providerId) : undefined
      const provider = ofBot.providerId ? own : state.getActiveProvider()
      const modelId = own ? resolveChosenModelId(own, ofBot.modelId) : provider ? state.activeModelId : ''
      return { provider, modelId, model: provider?.models.find(({ id }) => id === modelId) }
    }),
  )
}
