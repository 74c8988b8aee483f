import { Check, LoaderCircle, type LucideIcon, Pin } from 'lucide-react'
import { memo, type RefObject, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { SessionStatus } from '../../stores/agent-store.ts'
import type { ListedSession } from '../../stores/chat/session-list.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { BotIcon } from '../bots/PluginIcon.tsx'
import { modes } from '../layout/modes.ts'
import { HighlightText } from '../ui/HighlightText.tsx'
import { keepsField } from '../ui/keeps-field.ts'
import { ListRow } from '../ui/ListRow.tsx'
import { StatusDot } from '../ui/StatusDot.tsx'
import { isComposing, isSubmitKey } from '../ui/typing-keys.ts'

interface SessionRowProps {
  /** The row's distance from the top of the list, in pixels. */
  top: number
  session: ListedSession
  /** The icon of the conversation's topic, if it has one. */
  icon: LucideIcon | undefined
  isCurrent: boolean
  /** Whether the Tab key reaches the list at this row. */
  isEntry: boolean
  status: SessionStatus | 'waiting' | undefined
  showsMode: boolean
  /** The place in the conversation's messages where the filter's words stand. */
  snippet: string | undefined
  filter: string
  isEditing: boolean
  /** Whether the row's menu is open. */
  hasMenu: boolean
  /** All rows share these functions, so that `memo` redraws only the rows that have changed. */
  onChoose(id: string, clicks: number): void
  onEdit(id: string | undefined): void
}

export const SessionRow = memo(function SessionRow({
  top,
  session,
  icon,
  isCurrent,
  isEntry,
  status,
  showsMode,
  snippet,
  filter,
  isEditing,
  hasMenu,
  onChoose,
  onEdit,
}: SessionRowProps) {
  const { t } = useTranslation(['common', 'notices', 'layout'])
  const { id, mode, pinned, messageCount } = session
  const title = shownTitle(session.title)
  const row = useRef<HTMLLIElement>(null)
  const isOfBot = session.pluginId !== undefined
  const Icon = pinned ? Pin : (icon ?? modes.find(({ value }) => value === mode)?.icon ?? modes[0].icon)
  return (
    <li ref={row} data-session={id} style={{ top }}>
      {isEditing ? (
        <ListRow
          icon={<Icon aria-hidden />}
          isCurrent={isCurrent}
          title={<TitleField id={id} title={title} row={row} onEnd={() => onEdit(undefined)} />}
        />
      ) : (
        <ListRow
          icon={isOfBot && !pinned ? <BotIcon id={session.pluginId} size={14} /> : <Icon aria-hidden />}
          title={<span title={title}>{title}</span>}
          description={snippet && <HighlightText text={snippet} pattern={filter.trim()} />}
          isCurrent={isCurrent}
          data-has-menu={hasMenu || undefined}
          tabIndex={isEntry ? 0 : -1}
          onChoose={({ detail }) => onChoose(id, detail)}
          onDoubleClick={() => onEdit(id)}
          end={
            <>
              {status === 'waiting' && <StatusDot status="pending_approval" label={t('status.waiting')} />}
              {status === 'running' && (
                <LoaderCircle role="img" aria-label={t('status.running')} className="ui-spinner" />
              )}
              {status === 'completed' && (
                <Check role="img" aria-label={t('status.completed')} className="text-success" />
              )}
              {status === 'failed' && <StatusDot status="error" label={t('notices:answerFailed')} />}
              {pinned && <Pin role="img" aria-label={t('layout:sidebar.pinned')} className="pinned" />}
              {showsMode && <span className="mode">{t(`mode.${mode}`)}</span>}
              {messageCount > 0 && messageCount}
            </>
          }
        />
      )}
    </li>
  )
})

interface TitleFieldProps {
  id: string
  title: string
  row: RefObject<HTMLLIElement | null>
  onEnd(): void
}

/** The field that renames a conversation. Enter and a click elsewhere keep what was typed, Escape does not. */
function TitleField({ id, title, row, onEnd }: TitleFieldProps) {
  const { t } = useTranslation(['layout', 'common'])
  const field = useRef<HTMLInputElement>(null)
  const isCancelled = useRef(false)

  useEffect(() => {
    const select = () => field.current?.value === title && field.current.select()
    select()
    // The title is selected once more after the closing menu has taken the focus for a moment, unless the user is typing by
    // then.
    const timer = setTimeout(select, 50)
    return () => clearTimeout(timer)
  }, [title])

  const end = () => {
    const next = field.current?.value.trim()
    if (next && next !== title && !isCancelled.current) {
      useChatStore.getState().updateSessionTitle(id, next)
      toast.success(t('common:action.rename'))
    }
    onEnd()
  }
  /** Ends the renaming by the keyboard, which goes on from the row. */
  const leave = () => {
    field.current?.blur()
    requestAnimationFrame(() => row.current?.querySelector('button')?.focus())
  }
  return (
    <input
      ref={field}
      className="ui-input title-field"
      aria-label={t('sidebar.renameSession')}
      defaultValue={title}
      onBlur={(event) => keepsField(event) || end()}
      onKeyDown={(event) => {
        if (isSubmitKey(event)) leave()
        else if (event.key === 'Escape' && !isComposing(event)) {
          event.preventDefault()
          isCancelled.current = true
          leave()
        }
      }}
    />
  )
}
