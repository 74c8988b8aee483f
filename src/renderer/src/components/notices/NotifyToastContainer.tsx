import { useTranslation } from 'react-i18next'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { ToastCard } from './ToastCard.tsx'

/** The oldest notice sits lowest, so that none moves while newer ones come. */
export function NotifyToastContainer() {
  const { t } = useTranslation('controls')
  const items = useNotifyStore((state) => state.items)
  return (
    <ul aria-label={t('notices')} aria-live="polite" className="notify-cards">
      {items.map((item) => (
        <ToastCard key={item.id} item={item} />
      ))}
    </ul>
  )
}
