/*
 * Sums up the conversations and their messages in a footer. It reads the store and not the
 * filtered list, so a filter does not change the numbers.
 */
import { useTranslation } from 'react-i18next'
import { selectSessionList } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'

export function ListTotals() {
  const { t } = useTranslation('layout')
  const sessions = useChatStore(selectSessionList)
  const messages = sessions.reduce((total, { messageCount }) => total + messageCount, 0)
  return (
    <footer className="truncate">
      {sessions.length} {t('sidebar.sessions', { count: sessions.length })} · {messages}{' '}
      {t('sidebar.msgs', { count: messages })}
    </footer>
  )
}
