import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { ToastCard } from './ToastCard.tsx'

/** The oldest notice sits lowest, so that none moves while newer ones come. */
export function NotifyToastContainer() {
  const { t } = useTranslation('controls')
  const items = useNotifyStore((state) => state.items)
  const list = useRef<HTMLUListElement>(null)

  // It may leave by itself before anybody scrolls to it.
  const newest = items.at(-1)?.id
  useEffect(() => {
    if (newest) list.current?.scrollTo({ top: -list.current.scrollHeight })
  }, [newest])

  return (
    <ul
      ref={list}
      aria-label={t('notices')}
      aria-live="polite"
      aria-relevant="additions"
      className="notify-cards"
    >
      {items.map((item) => (
        <ToastCard key={item.id} item={item} />
      ))}
    </ul>
  )
}
