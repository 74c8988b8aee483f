import './bot-chat.css'
import type { PluginInstance } from '#shared/services/bots.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** The bot whose chat the conversation on screen answers. */
export function useChatBot(): PluginInstance | undefined {
  const id = useChatStore((state) => state.getActiveSession()?.pluginId)
  return usePluginStore(({ plugins }) => plugins.find((plugin) => plugin.id === id))
}
