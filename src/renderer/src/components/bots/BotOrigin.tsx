/*
 * Draws a button with the icon, name and platform of the bot behind the active conversation, and
 * opens that bot's settings on a click. Without such a bot it draws nothing.
 */
import { useTranslation } from 'react-i18next'
import { openBotSettings, usePluginStore } from '../../stores/bot-store.ts'
import { Tooltip } from '../ui/Tooltip.tsx'
import { BotIcon } from './PluginIcon.tsx'
import { useChatBot } from './use-chat-bot.ts'

/** Tells which bot's chat the conversation answers, and leads to what the bot may do there. */
export function BotOrigin() {
  const { t } = useTranslation('chat', { keyPrefix: 'bots' })
  const bot = useChatBot()
  // Hooks must run in the same order on every render, so this one comes before the early return
  // and copes with a missing bot itself.
  const platform = usePluginStore((state) => bot && state.getDescriptor(bot.type)?.displayName)
  if (!bot) return null
  return (
    <Tooltip content={t('openSettings')}>
      <button type="button" className="bot-origin" onClick={() => openBotSettings(bot.id)}>
        <BotIcon id={bot.id} />
        <span className="truncate">
          <b>{bot.name}</b> · {platform?.replace(/ Bot$/, '')}
        </span>
      </button>
    </Tooltip>
  )
}
