/*
 * Lists the conversations below a button that starts a new one. The panel reads the sessions and
 * the active id from the chat store and passes plain values to its rows. A click on a row goes to
 * `openSession`, and the highlight moves once the store has the new active id.
 */
import { Plus } from 'lucide-react'
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { selectSessionList } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { openSession, startConversation } from '../shortcuts/session-keys.ts'
import { Button } from '../ui/Button.tsx'

export function SessionListPanel() {
  const { t } = useTranslation('layout')
  // This array belongs to the store, so it is sorted with `toSorted`, which leaves it as it is.
  const sessions = useChatStore(selectSessionList)
  const activeSessionId = useChatStore((state) => state.activeSessionId)
  // The store adds new ones at the end, which in a long list is out of sight.
  const latestFirst = sessions.toSorted((a, b) => b.createdAt - a.createdAt)

  return (
    <nav aria-label={t('sidebar.conversations')} className="flex h-full w-(--list) flex-col">
      <div className="p-2">
        <Button className="w-full" icon={<Plus />} onClick={startConversation}>
          {t('sidebar.newChat')}
        </Button>
      </div>
      <ul className="min-h-0 flex-1 space-y-px overflow-y-auto px-2 pb-2">
        {latestFirst.map(({ id, title }) => (
          <SessionRow key={id} id={id} title={title} isActive={id === activeSessionId} />
        ))}
      </ul>
    </nav>
  )
}

interface SessionRowProps {
  id: string
  title: string
  isActive: boolean
}

/**
 * Thanks to `memo`, a change of conversation renders just the rows whose `isActive` changes. A
 * callback passed in and made anew in each render would undo that.
 */
const SessionRow = memo(function SessionRow({ id, title, isActive }: SessionRowProps) {
  return (
    <li>
      <button
        type="button"
        title={title}
        aria-current={isActive}
        onClick={() => openSession(id)}
        className="w-full truncate rounded-md px-2 py-1 text-left hover:bg-hover aria-[current=true]:bg-accent-soft aria-[current=true]:text-accent-ink"
      >
        {title}
      </button>
    </li>
  )
})
