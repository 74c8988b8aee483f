import type { TFunction } from 'i18next'
import { Bell, CircleAlert, CircleCheck, CircleX, Info, Pin, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import {
  isUnderWay,
  type NoticePlace,
  type NotifyAction,
  type NotifyItem,
  type NotifyType,
  useNotifyStore,
} from '../../stores/notify-store.ts'
import { openRunText } from '../jobs/RunTextDialog.tsx'
import { openSession } from '../session-list/open-session.ts'
import type { Tone } from '../ui/Badge.tsx'
import { Button, IconButton } from '../ui/Button.tsx'
import { Progress } from '../ui/Progress.tsx'
import { NoticeText } from './NoticeText.tsx'

const LOOKS: Record<NotifyType, { tone: Tone; Icon: typeof Info }> = {
  info: { tone: 'info', Icon: Info },
  success: { tone: 'success', Icon: CircleCheck },
  warning: { tone: 'warning', Icon: CircleAlert },
  error: { tone: 'danger', Icon: CircleX },
}

function actionFor(
  { sessionId, text }: NoticePlace,
  { title, folder }: NotifyItem,
  t: TFunction<'notices'>,
): NotifyAction {
  const openText = () => openRunText({ title, text, folder })
  if (!sessionId) return { label: t('wholeText'), onClick: openText, isPrimary: false }
  const open = async () => {
    // Whether the conversation still has messages. If they were cleared, the text that the notice leads to went with them.
    const isThere = () => Boolean(findSession(useChatStore.getState(), sessionId)?.messageCount)
    // Right after the start only the latest conversations are loaded, so this one may have to be fetched.
    if (!isThere()) await useChatStore.getState().loadSessionRow(sessionId)
    if (isThere()) openSession(sessionId)
    else openText()
  }
  return { label: t('openConversation'), onClick: () => void open(), isPrimary: false }
}

/** How long a closed notice stays in the page: its movement out takes 300 ms. */
const LEAVING_MS = 350

export function ToastCard({ item }: { item: NotifyItem }) {
  const { t } = useTranslation('common')
  const { t: notices } = useTranslation('notices')
  const { id, title, body, isMarkdown, type, duration, persistent, progress, createdAt, note, opens } = item
  const actions = [...(opens ? [actionFor(opens, item, notices)] : []), ...(item.actions ?? [])]
  const { tone, Icon } = LOOKS[type]
  const stays = persistent || isUnderWay(item)
  const [closed, setClosed] = useState<NotifyItem>()
  // A new text that comes while the notice is leaving brings it back, unless both only report the progress of the same work.
  const isLeaving = closed !== undefined && (closed === item || (isUnderWay(closed) && isUnderWay(item)))
  const close = () => setClosed(item)

  useEffect(() => {
    if (stays) return
    const timer = setTimeout(() => setClosed(item), item.duration)
    return () => clearTimeout(timer)
  }, [stays, item])

  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(() => useNotifyStore.getState().dismiss(id), LEAVING_MS)
    return () => clearTimeout(timer)
  }, [isLeaving, id])

  return (
    <li data-tone={tone} data-leaving={isLeaving || undefined} className="notify-card dark">
      <Icon aria-hidden />
      {/* A new key has screen readers read the text out, which is meant for new texts and not for each per cent. */}
      <div key={isUnderWay(item) ? 'progress' : createdAt} className="notice-content">
        <NoticeText title={title} body={body} isMarkdown={isMarkdown} folder={item.folder} />
        {progress !== undefined && <Progress label={title} value={progress} tone={tone} />}
        {note && <p className="notice-note">{note}</p>}
        {actions.length > 0 && (
          <div className="notice-actions">
            {actions.map(({ label, onClick, isPrimary }) => (
              <Button
                key={label}
                size="sm"
                {...(isPrimary !== undefined && { variant: isPrimary ? 'primary' : 'ghost' })}
                disabled={isLeaving}
                onClick={() => {
                  onClick()
                  close()
                }}
              >
                {label}
              </Button>
            ))}
          </div>
        )}
        <small>
          {stays ? <Pin aria-hidden /> : <Bell aria-hidden />}
          <span className="uppercase">{isMarkdown ? notices('byAgent') : 'Zenthari'}</span>
          <span className="ml-auto tracking-normal">
            {typeof progress === 'number'
              ? `${Math.round(progress * 100)}%`
              : persistent && notices('dismiss')}
          </span>
        </small>
      </div>
      <IconButton label={t('action.close')} icon={<X />} size="sm" onClick={close} />
      {!stays && (
        <i
          key={`lifetime ${createdAt}`}
          className="notify-lifetime"
          style={{ animationDuration: `${duration}ms` }}
        />
      )}
    </li>
  )
}
