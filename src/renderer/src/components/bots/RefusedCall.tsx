import { useTranslation } from 'react-i18next'
import { openBotSettings, useChatBot } from './use-chat-bot.ts'

/** What the bot's agent wanted, by its tools. */
const WISHES = {
  command: /^Bash$/,
  read: /^(Read|LS|Glob|Grep|FeishuSend(Image|File))$/,
  write: /^(Write|Edit|MultiEdit)$/,
  helper: /^(Task|Team\w+|SendMessage)$/,
  otherChat: /^(Plugin|Feishu)(?!Send)/,
}

/** Nobody has refused the call: the bot's permissions did. */
export function RefusedCall({ name }: { name: string }) {
  const { t } = useTranslation('chat', { keyPrefix: 'bots' })
  const bot = useChatBot()
  const wish = Object.entries(WISHES).find(([, tools]) => tools.test(name))?.[0] as keyof typeof WISHES
  return (
    <p className="bot-refused">
      {t(`refused.${wish ?? 'other'}`, { name: bot?.name ?? t('thisBot') })}{' '}
      {bot && (
        <button type="button" onClick={() => openBotSettings(bot.id)}>
          {t('permissions')}
        </button>
      )}
    </p>
  )
}
