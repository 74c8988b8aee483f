/*
 * Lays out three cards for the stored conversations: back up, import and clear. The chat store
 * only decides which buttons are usable; the work itself is done by the imported functions. `Card`
 * gives all three the same shape.
 */
import { useTranslation } from 'react-i18next'
import { backUpSessions } from '../../../lib/session-backup/back-up-sessions.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { deleteAllSessions } from '../../session-list/delete-session.ts'
import { importFromSettings } from '../../session-list/import-conversations.ts'
import { Button, type ButtonProps } from '../../ui/Button.tsx'

export function DataManagement() {
  const { t } = useTranslation('settings', { keyPrefix: 'general.data' })
  // An empty list disables backup, and clearing too, since `every` below is true for no sessions.
  // With two sessions that both have a `pluginId`, backup is usable while clearing is not.
  const isEmpty = useChatStore(({ sessions }) => !sessions.length)
  // Clearing keeps the conversations of bots.
  const isCleared = useChatStore(({ sessions }) => sessions.every(({ pluginId }) => pluginId))
  return (
    <section>
      <h3 className="font-semibold">{t('title')}</h3>
      <p className="text-xs text-ink-faint">{t('subtitle')}</p>
      <div className="mt-3 grid grid-cols-1 gap-3 @min-[520px]:grid-cols-2">
        <Card
          title={t('backupTitle')}
          description={t('backupDesc')}
          action={{ children: t('backupAction'), disabled: isEmpty, onClick: () => void backUpSessions() }}
        />
        <Card
          title={t('importTitle')}
          description={t('importDesc')}
          action={{ children: t('importAction'), onClick: importFromSettings }}
        />
        <Card
          isDanger
          title={t('clearTitle')}
          description={t('clearDesc')}
          action={{
            children: t('clearAction'),
            disabled: isCleared,
            variant: 'destructive',
            // `void` drops the promise, as a click handler has no use for it.
            onClick: () => void deleteAllSessions(),
          }}
        />
      </div>
    </section>
  )
}

interface CardProps {
  title: string
  description: string
  /**
   * Spread onto the button as it is, so a card can set whatever a button takes, such as `disabled`
   * or `variant`.
   */
  action: ButtonProps
  isDanger?: boolean
}

/**
 * A dangerous card spans all columns and puts its button beside the text; the others stack the
 * button below, one per grid cell.
 */
function Card({ title, description, action, isDanger }: CardProps) {
  return (
    <div
      className={`flex gap-3 rounded-md border p-3.5 ${isDanger ? 'col-span-full items-center border-danger/40' : 'flex-col items-start border-line'}`}
    >
      <div className="flex-1">
        <b className="font-medium">{title}</b>
        <p className="text-xs text-ink-faint">{description}</p>
      </div>
      <Button {...action} />
    </div>
  )
}
