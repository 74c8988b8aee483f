import { type KeyboardEvent, type MouseEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAgentStore } from '../../stores/agent-store.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { openSession } from '../shortcuts/session-keys.ts'
import { ContextMenu } from '../ui/Menu.tsx'
import { useNamedIcons } from '../ui/use-named-icons.ts'
import { groupSessions } from './arrange-sessions.ts'
import { DeleteSessionDialog } from './DeleteSessionDialog.tsx'
import { deleteSession } from './delete-session.ts'
import { findRunningWork } from './running-work.ts'
import { SessionRow } from './SessionRow.tsx'
import { sessionMenu } from './session-menu.tsx'

/** A second click within this time renames instead. */
const DOUBLE_CLICK_MS = 200

interface SessionRowsProps {
  sessions: ListedSession[]
  /** Answers to the filter: the place in the messages, where that is what fits. */
  found: Map<string, string | undefined> | undefined
  filter: string
  emptyText: string
}

export function SessionRows({ sessions, found, filter, emptyText }: SessionRowsProps) {
  const { t } = useTranslation('layout')
  const findIcon = useNamedIcons()
  const activeId = useChatStore((state) => state.activeSessionId)
  const isInView = useUIStore((state) => state.chatView === 'session' && !state.settingsPageOpen)
  const mode = useUIStore((state) => state.mode)
  const running = useAgentStore((state) => state.runningSessions)
  const [editedId, setEditedId] = useState<string>()
  const [deleted, setDeleted] = useState<ListedSession>()
  /** The one that the menu was opened on. */
  const [target, setTarget] = useState<ListedSession>()
  const { choose, cancel } = useChoice()

  const groups = useMemo(() => groupSessions(sessions), [sessions])
  const entryId = sessions.some(({ id }) => id === activeId) ? activeId : groups[0]?.sessions[0]?.id
  const edit = useCallback(
    (id: string | undefined) => {
      cancel()
      setEditedId(id)
    },
    [cancel],
  )

  const openMenu = (event: MouseEvent<HTMLElement>) => {
    const row = event.target instanceof Element && event.target.closest<HTMLElement>('[data-session]')
    const session = sessions.find(({ id }) => row && id === row.dataset.session)
    if (!session || session.id === editedId) event.preventDefault()
    else setTarget(session)
  }
  const entries = () => {
    if (!target) return []
    const { id, messageCount } = target
    const isEmpty = !messageCount && !findRunningWork(id).length
    return sessionMenu(target, {
      onRename: () => edit(id),
      onDelete: () => (isEmpty ? void deleteSession(id) : setDeleted(target)),
    })
  }
  return (
    <>
      {/* One menu for all rows: a thousand of their own would take longer than the rows. */}
      <ContextMenu entries={entries} onOpenChange={(isOpen) => isOpen || setTarget(undefined)}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it leads the keyboard from row to row */}
        <div className="rows" onContextMenu={openMenu} onKeyDown={walkRows}>
          {groups.length === 0 && <p>{emptyText}</p>}
          {groups.map(({ label, sessions: group }) => (
            <section key={label} aria-label={t(`sidebar.${label}`)}>
              {groups.length > 1 && <h3>{t(`sidebar.${label}`)}</h3>}
              <ul>
                {group.map((session) => (
                  <SessionRow
                    key={session.id}
                    session={session}
                    icon={findIcon(session.icon)}
                    isCurrent={isInView && session.id === activeId}
                    isEntry={session.id === entryId}
                    status={running[session.id]}
                    showsMode={session.mode !== mode}
                    snippet={found?.get(session.id)}
                    filter={filter}
                    isEditing={session.id === editedId}
                    hasMenu={session.id === target?.id}
                    onChoose={choose}
                    onEdit={edit}
                  />
                ))}
              </ul>
            </section>
          ))}
        </div>
      </ContextMenu>
      <DeleteSessionDialog target={deleted} onClose={() => setDeleted(undefined)} />
    </>
  )
}

/** A click waits whether it becomes a double click; a key does not. */
function useChoice() {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const cancel = useCallback(() => clearTimeout(timer.current), [])
  const choose = useCallback(
    (id: string, clicks: number) => {
      cancel()
      timer.current = setTimeout(() => openSession(id), clicks ? DOUBLE_CLICK_MS : 0)
    },
    [cancel],
  )
  useEffect(() => cancel, [cancel])
  return { choose, cancel }
}

const STEPS: Record<string, (index: number, count: number) => number> = {
  ArrowDown: (index, count) => Math.min(index + 1, count - 1),
  ArrowUp: (index) => Math.max(index - 1, 0),
  Home: () => 0,
  End: (_index, count) => count - 1,
}

function walkRows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  if (!step || event.ctrlKey || event.metaKey || event.target instanceof HTMLInputElement) return
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-session] > .ui-row > button')]
  const index = rows.indexOf(event.target as HTMLElement)
  if (index < 0) return
  event.preventDefault()
  rows[step(index, rows.length)]?.focus()
}
