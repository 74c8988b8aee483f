/*
 * Draws the sidebar's conversations with their header, filter and footer. What is typed passes
 * through a deferred value to the word search and to `searchSessions`, whose map of found ids
 * narrows the list and gives the rows their snippets. The state of the word search becomes a note,
 * which stands in for the empty text or for the totals.
 */
import { Download, PanelLeftClose, SquarePen } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { exportAllSessions } from '../../lib/session-export/export-session.ts'
import { selectSessionList } from '../../stores/chat/session-list.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { IconButton } from '../ui/Button.tsx'
import { SearchInput } from '../ui/SearchInput.tsx'
import { isComposing } from '../ui/typing-keys.ts'
import { ListTotals } from './ListTotals.tsx'
import { startConversation } from './open-session.ts'
import { SessionRows } from './SessionRows.tsx'
import './session-list.css'
import { withNote } from '../../locales/combine.ts'
import { searchSessions } from './search-sessions.ts'
import { useWordSearch } from './use-word-search.ts'

/** The list gets a filter from this number of conversations on. Fewer are all in sight. */
const FILTERED_FROM = 4

export function SessionListPanel() {
  const { t } = useTranslation('layout')
  const sessions = useChatStore(selectSessionList)
  // Before the conversations are loaded, "none yet" might be a lie.
  const isLoaded = useChatStore((state) => state._loaded)
  const [typed, setFilter] = useState('')
  // With fewer than four conversations the field is gone, so the filter then counts as empty even
  // if `typed` still holds text. Otherwise rows could stay hidden with no field to clear.
  const hasFilter = sessions.length >= FILTERED_FROM
  // What is typed shows in the field at once; the list follows as soon as it can be drawn.
  const filter = useDeferredValue(hasFilter ? typed : '')

  const { places, state } = useWordSearch(filter)
  // Undefined means that no filter applies and all are listed, as with a filter of blanks. An
  // empty map means that nothing fits.
  const found = useMemo(() => {
    if (!filter.trim()) return undefined
    // The search gets copies with the titles that the rows show, as these can differ from the
    // stored ones.
    const shown = sessions.map((session) => ({ ...session, title: shownTitle(session.title) }))
    return searchSessions(shown, filter, places)
  }, [filter, sessions, places])
  // Picks from the store's own objects, not from the copies above, so that memoized rows whose
  // session is unchanged are not redrawn.
  const listed = useMemo(
    () => (found ? sessions.filter(({ id }) => found.has(id)) : sessions),
    [found, sessions],
  )
  const emptyText = sessions.length ? t('sidebar.noMatches') : isLoaded ? t('sidebar.noConversations') : ''
  // While the messages are still being searched, or could not be, "no matches" would say too much.
  // With no row left the note replaces that text; with 5 rows left it replaces the totals below
  // them.
  const note =
    state === 'searching'
      ? t('sidebar.searchingMessages')
      : state === 'failed'
        ? t('sidebar.messagesNotSearched')
        : undefined
  return (
    <nav aria-label={t('sidebar.conversations')} className="session-list">
      <header>
        <h2 className="truncate">
          {t('sidebar.conversations')}
          {sessions.length > 0 && <small>{withNote('', String(sessions.length))}</small>}
        </h2>
        {sessions.some(({ messageCount }) => messageCount > 0) && (
          <IconButton
            size="sm"
            label={t('sidebar.exportAll')}
            icon={<Download />}
            onClick={async () => (await exportAllSessions()) && toast.success(t('sidebar_toast.exported'))}
          />
        )}
        <IconButton size="sm" label={t('sidebar.newChat')} icon={<SquarePen />} onClick={startConversation} />
        <IconButton
          size="sm"
          label={t('sidebar.collapse')}
          icon={<PanelLeftClose />}
          onClick={() => useUIStore.getState().setLeftSidebarOpen(false)}
        />
      </header>
      {hasFilter && (
        <SearchInput
          label={t('sidebar.filterSessions')}
          value={typed}
          onValueChange={setFilter}
          end={
            typed && (
              <span className="text-xs text-ink-faint tabular-nums">
                {listed.length}/{sessions.length}
              </span>
            )
          }
          onKeyDownCapture={(event) => {
            // An Escape while text is being composed belongs to the input method, so it passes
            // untouched.
            if (event.key !== 'Escape' || isComposing(event)) return
            // Escape leaves the filter here. It must not also close a list that lies over the page, or stop an answer.
            event.preventDefault()
            event.currentTarget.blur()
          }}
        />
      )}
      <SessionRows sessions={listed} found={found} filter={filter} emptyText={note ?? emptyText} />
      {note && listed.length ? (
        <footer role="status" className="truncate">
          {note}
        </footer>
      ) : (
        isLoaded && <ListTotals />
      )}
    </nav>
  )
}
