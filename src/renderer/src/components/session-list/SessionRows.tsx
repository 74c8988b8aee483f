import { ChevronDown } from 'lucide-react'
import { type MouseEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { useWaitingSessions } from '../../hooks/waiting-sessions.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { listTeamsAtWork, useTeamStore } from '../../stores/team-store.ts'
import { showsConversation, useUIStore } from '../../stores/ui-store.ts'
import { ContextMenu } from '../ui/Menu.tsx'
import { useNamedIcons } from '../ui/use-named-icons.ts'
import { groupSessions } from './arrange-sessions.ts'
import { openSession } from './open-session.ts'
import { SessionRow } from './SessionRow.tsx'
import { sessionMenu } from './session-menu.tsx'
import { readSessionId, useLines } from './use-lines.ts'

interface SessionRowsProps {
  sessions: ListedSession[]
  /** The conversations that fit the filter, each with a place in its messages when only that fits. */
  found: Map<string, string | undefined> | undefined
  filter: string
  emptyText: string
}

export function SessionRows({ sessions, found, filter, emptyText }: SessionRowsProps) {
  const { t } = useTranslation('layout')
  const findIcon = useNamedIcons(sessions.some(({ icon }) => icon))
  const activeId = useChatStore((state) => state.activeSessionId)
  const isInView = useUIStore(showsConversation)
  const mode = useUIStore((state) => state.mode)
  const running = useAgentStore((state) => state.runningSessions)
  const waiting = useWaitingSessions()
  const withTeam = useTeamStore(
    useShallow((state) => listTeamsAtWork(state).map(({ sessionId }) => sessionId)),
  )
  const statusOf = (id: string) => {
    if (waiting.includes(id)) return 'waiting'
    // While only its team works, a conversation also counts as running. A failure stays until it is seen.
    return running[id] !== 'failed' && withTeam.includes(id) ? 'running' : running[id]
  }
  const [editedId, setEditedId] = useState<string>()
  /** The conversation that the menu was opened on. */
  const [target, setTarget] = useState<ListedSession>()
  const { choose, takeBack } = useChoice(found, filter.trim())

  const groups = useMemo(() => groupSessions(sessions), [sessions])
  const { area, showActive, height, shown, entryId, groupBelow, keys } = useLines(groups, found, activeId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is found is read from its beginning, however far the list was scrolled
  useLayoutEffect(() => {
    if (filter) area.current?.scrollTo(0, 0)
    else showActive()
  }, [filter])
  /** Begins the renaming of a conversation, or ends it when there is no id. */
  const edit = useCallback(
    (id: string | undefined) => {
      // `takeBack` is drawn at once: it may bring back a conversation whose composer takes the focus, and the title needs
      // the focus after that.
      if (id) flushSync(takeBack)
      setEditedId(id)
    },
    [takeBack],
  )

  const openMenu = (event: MouseEvent<HTMLElement>) => {
    const rowId = readSessionId(event.target)
    const session = sessions.find(({ id }) => id === rowId)
    if (!session || session.id === editedId) event.preventDefault()
    else setTarget(session)
  }
  const entries = () => {
    if (!target) return []
    return sessionMenu(target, () => setEditedId(target.id))
  }
  return (
    <>
      {/* One menu for all rows: a thousand of their own would take longer than the rows. */}
      <ContextMenu entries={entries} onOpenChange={(isOpen) => isOpen || setTarget(undefined)}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu belongs to the row below the pointer */}
        <div ref={area} className="rows" onContextMenu={openMenu}>
          {groups.length === 0 && <p>{emptyText}</p>}
          <ul style={{ height }} {...keys}>
            {shown.map(({ heading, session, start }) =>
              heading ? (
                <li key={heading} role="presentation" style={{ top: start }}>
                  <h3>{t(`sidebar.${heading}`)}</h3>
                </li>
              ) : (
                <SessionRow
                  key={session.id}
                  top={start}
                  session={session}
                  icon={findIcon(session.icon)}
                  isCurrent={isInView && session.id === activeId}
                  isEntry={session.id === entryId}
                  status={statusOf(session.id)}
                  showsMode={session.mode !== mode}
                  snippet={found?.get(session.id)}
                  filter={filter}
                  isEditing={session.id === editedId}
                  hasMenu={session.id === target?.id}
                  onChoose={choose}
                  onEdit={edit}
                />
              ),
            )}
          </ul>
          {groupBelow && (
            <button type="button" className="group-below" onClick={groupBelow.show}>
              {t('sidebar.pluginSessions')}
              <span>{groupBelow.count}</span>
              <ChevronDown aria-hidden />
            </button>
          )}
        </div>
      </ContextMenu>
    </>
  )
}

/** A click opens at once. A double click only renames, so its second half takes back what the first has opened. */
function useChoice(found: SessionRowsProps['found'], words: string) {
  const showBefore = useRef<() => void>(undefined)
  const choose = useCallback(
    (id: string, clicks: number) => {
      if (clicks > 1) return
      showBefore.current = rememberView()
      openSession(id, found?.get(id) ? words : undefined)
    },
    [found, words],
  )
  const takeBack = useCallback(() => showBefore.current?.(), [])
  return { choose, takeBack }
}

/**
 * Remembers what the window shows, and gives a function that brings it back: opening a conversation also closes the panels
 * beside the last one.
 */
function rememberView(): () => void {
  const { activeSessionId } = useChatStore.getState()
  const window = useUIStore.getState()
  return () => {
    useChatStore.getState().setActiveSession(activeSessionId)
    useUIStore.setState(window)
  }
}
