import { Bell, CircleAlert, CircleCheck, CircleX, Info, Pin, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type NotifyItem, type NotifyType, useNotifyStore } from '../../stores/notify-store.ts'
import type { Tone } from '../ui/Badge.tsx'
import { Button, IconButton } from '../ui/Button.tsx'

const LOOKS: Record<NotifyType, { tone: Tone; Icon: typeof Info }> = {
  info: { tone: 'info', Icon: Info },
  success: { tone: 'success', Icon: CircleCheck },
  warning: { tone: 'warning', Icon: CircleAlert },
  error: { tone: 'danger', Icon: CircleX },
}

/** The movement out takes 300 ms. */
const LEAVING_MS = 350

export function ToastCard({ item }: { item: NotifyItem }) {
  const { t } = useTranslation('common')
  const { t: notices } = useTranslation('notices')
  const { id, title, body, type, duration, persistent, actions } = item
  const { tone, Icon } = LOOKS[type]
  const [isLeaving, setLeaving] = useState(false)
  const close = () => setLeaving(true)

  useEffect(() => {
    if (persistent) return
    const timer = setTimeout(() => setLeaving(true), duration)
    return () => clearTimeout(timer)
  }, [persistent, duration])

  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(() => useNotifyStore.getState().dismiss(id), LEAVING_MS)
    return () => clearTimeout(timer)
  }, [isLeaving, id])

  return (
    <li data-tone={tone} data-leaving={isLeaving || undefined} className="notify-card dark">
      <Icon aria-hidden />
      <div className="min-w-0 flex-1">
        <b className="block font-medium">{title}</b>
        {body && <p className="line-clamp-6 whitespace-pre-line text-ink-soft">{body}</p>}
        {actions && (
          <div className="mt-2 flex flex-wrap gap-2">
            {actions.map(({ label, onClick }) => (
              <Button
                key={label}
                size="sm"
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
          {persistent ? <Pin aria-hidden /> : <Bell aria-hidden />}
          <span className="uppercase">Zenthari</span>
          {persistent && <span className="ml-auto tracking-normal">{notices('dismiss')}</span>}
        </small>
      </div>
      <IconButton label={t('action.close')} icon={<X />} size="sm" onClick={close} />
      {!persistent && <i className="notify-lifetime" style={{ animationDuration: `${duration}ms` }} />}
    </li>
  )
}
