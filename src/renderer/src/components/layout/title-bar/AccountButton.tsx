import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAuthStore } from '../../../stores/auth-store.ts'
import { Popover } from '../../ui/Popover.tsx'
import { AccountCard, GuestCard, SignInCard } from './AccountCard.tsx'
import { AccountPicture } from './AccountPicture.tsx'

/** How long the card stays after the pointer has left: enough to cross the gap between the button and its card. */
const LEAVING_MS = 150

/** Opens the account card: under the pointer, without taking the focus, or by a press, which moves the focus into it. */
export function AccountButton() {
  const { t } = useTranslation('layout')
  const user = useAuthStore((state) => state.user)
  const hasService = useAuthStore((state) => state.hasService)
  const guest = t(hasService ? 'account.notSignedIn' : 'titleBar.defaultName')
  const label = user?.nickname || user?.email || guest
  const [isOpen, setOpen] = useState(false)
  const byPointer = useRef(false)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)

  const enter = () => {
    clearTimeout(leaving.current)
    if (!isOpen) byPointer.current = true
    setOpen(true)
  }
  const leave = () => {
    leaving.current = setTimeout(() => byPointer.current && setOpen(false), LEAVING_MS)
  }
  return (
    <Popover
      label={label}
      open={isOpen}
      onOpenChange={(next) => {
        byPointer.current = false
        setOpen(next)
      }}
      onOpenAutoFocus={(event) => byPointer.current && event.preventDefault()}
      // A card that the pointer has opened stays open when the page behind it finishes loading and takes the focus.
      onFocusOutside={(event) => byPointer.current && event.preventDefault()}
      className="w-60 overflow-hidden p-0!"
      trigger={
        <button
          type="button"
          aria-label={label}
          className="grid size-7 place-content-center overflow-hidden rounded-full text-ink-soft hover:bg-hover"
          onPointerEnter={enter}
          onPointerLeave={leave}
          onClick={(event) => {
            // The pointer has opened the card on its way to the button, so the click is meant to keep it open.
            if (isOpen && byPointer.current) event.preventDefault()
            byPointer.current = false
          }}
        >
          <AccountPicture address={user?.avatar} size="small" />
        </button>
      }
    >
      <div onPointerEnter={enter} onPointerLeave={leave}>
        {user ? <AccountCard user={user} /> : hasService ? <SignInCard /> : <GuestCard />}
      </div>
    </Popover>
  )
}
