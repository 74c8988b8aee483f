import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { sidePanels } from '../../features/side-panels.ts'
import { isUnderWay, useNotifyStore } from '../../stores/notify-store.ts'
import { isChatHidden, showsConversation, useUIStore } from '../../stores/ui-store.ts'
import { Button } from '../ui/Button.tsx'
import { ToastCard } from './ToastCard.tsx'

/** Up to this number notices are closed one by one. A night without a network may bring more, and cover half the window. */
const FEW = 3

/** The oldest notice sits lowest, so that none moves while newer ones come. */
export function NotifyToastContainer() {
  const { t } = useTranslation('controls')
  const items = useNotifyStore((state) => state.items)
  const list = useRef<HTMLUListElement>(null)
  // Many notices stay until they are closed, so they leave the button free that sends a message.
  const isOverComposer = useUIStore(
    (ui) => showsConversation(ui) && !sidePanels.some(({ isOpen }) => isOpen(ui)),
  )
  // On the home page the button that sends a message stands in the middle of the window.
  const isBelowComposer = useUIStore((ui) => !isChatHidden(ui) && ui.chatView === 'home')

  // Scrolls to a new notice, which may leave by itself before anybody does.
  const newest = items.at(-1)?.id
  useEffect(() => {
    if (newest) list.current?.scrollTo({ top: -list.current.scrollHeight })
  }, [newest])

  // The button that closes all leaves out notices that still wait for something.
  const closable = items.filter(
    (item) => !isUnderWay(item) && (item.actions ?? []).every((action) => action.isOffer),
  )
  const closeAll = () => {
    for (const { id } of closable) useNotifyStore.getState().dismiss(id)
  }

  return (
    <ul
      ref={list}
      aria-label={t('notices')}
      aria-live="polite"
      aria-relevant="additions"
      className="notify-cards"
      data-over-composer={isOverComposer || undefined}
      data-below-composer={isBelowComposer || undefined}
    >
      {closable.length > FEW && (
        <li className="close-notices">
          <Button size="sm" onClick={closeAll}>
            {t('closeNotices', { count: closable.length })}
          </Button>
        </li>
      )}
      {items.map((item) => (
        <ToastCard key={item.id} item={item} />
      ))}
    </ul>
  )
}
