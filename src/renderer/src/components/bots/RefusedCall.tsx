import { useTranslation } from 'react-i18next'
import { toolRegistry } from '../../lib/agent/tool-registry.ts'
import { openBotSettings } from '../../stores/bot-store.ts'
import { useChatBot } from './use-chat-bot.ts'

/** What the bot's agent wanted, by the names of those tools whose group does not tell it. */
const WISHES = {
  read: /^FeishuSend(Image|File)$/,
  helper: /^(Task|Team\w+|SendMessage)$/,
  otherChat: /^(Plugin|Feishu)(?!Send)/,
}

/** Nobody has refused the call: the bot's permissions did. */
export function RefusedCall({ name }: { name: string }) {
  const { t } = useTranslation('chat', { keyPrefix: 'bots' })
  const bot = useChatBot()
  return (
    <p className="bot-refused">
      {t(`refused.${wishOf(name)}`, { name: bot?.name ?? t('thisBot') })}{' '}
      {bot && (
        <button type="button" onClick={() => openBotSettings(bot.id)}>
          {t('permissions')}
        </button>
      )}
    </p>
  )
}

function wishOf(name: string) {
  const { group, isReadOnly } = toolRegistry.get(name) ?? {}
  if (group === 'shell') return 'command'
  if (group === 'fileSystem' || group === 'search') return isReadOnly ? 'read' : 'write'
  const known = Object.entries(WISHES).find(([, tools]) => tools.test(name))?.[0]
  return (known as keyof typeof WISHES | undefined) ?? 'other'
}
