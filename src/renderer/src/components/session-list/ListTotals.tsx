import { useTranslation } from 'react-i18next'
import type { TokenUsage, UnifiedMessage } from '../../base/api/messages.ts'
import { formatTokens } from '../../base/api/usage.ts'
import type { Session } from '../../stores/chat/session.ts'
import { selectSessionList } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'

export function ListTotals() {
  const { t } = useTranslation('layout')
  const sessions = useChatStore(selectSessionList)
  const spent = useChatStore((state) => countSessionTokens(state.sessions))
  const spentByTeams = useTeamStore(({ activeTeam, backgroundTeams, teamHistory }) =>
    [...teamHistory, ...backgroundTeams, ...(activeTeam ? [activeTeam] : [])]
      .flatMap(({ members }) => members)
      .reduce((total, { usage }) => total + countTokens(usage), 0),
  )
  const tokens = spent + spentByTeams
  const messages = sessions.reduce((total, { messageCount }) => total + messageCount, 0)
  return (
    <footer className="truncate">
      {sessions.length} {t('sidebar.sessions', { count: sessions.length })} · {messages}{' '}
      {t('sidebar.msgs', { count: messages })}
      {tokens > 0 && (
        // The others' messages are not loaded yet, and neither is what they have used.
        <span title={t('sidebar.tokensHint')}> · {formatTokens(tokens)} tokens</span>
      )}
    </footer>
  )
}

/** While an answer streams only its own conversation is counted again. */
const known = new WeakMap<UnifiedMessage[], number>()

function countSessionTokens(sessions: Session[]): number {
  return sessions.reduce((total, { messages }) => {
    const count = known.get(messages) ?? messages.reduce((sum, { usage }) => sum + countTokens(usage), 0)
    known.set(messages, count)
    return total + count
  }, 0)
}

const countTokens = (usage: TokenUsage | undefined) => (usage ? usage.inputTokens + usage.outputTokens : 0)
