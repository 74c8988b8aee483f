/*
 * Shows who is signed in and offers the one action that fits: signing out with a user, opening the
 * login dialog without one. Both the user and the presence of a service come from the auth store,
 * so the row redraws itself after either changes. The name shown is the nickname or, when that is
 * empty, the part of the email before the `@`.
 */
import { LogOut, UserRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useAuthStore } from '../../../stores/auth-store.ts'
import { Button } from '../../ui/Button.tsx'

export function AccountRow() {
  const { t } = useTranslation('settings')
  const { t: account } = useTranslation('layout', { keyPrefix: 'account' })
  const user = useAuthStore((state) => state.user)
  const hasService = useAuthStore((state) => state.hasService)
  // The success message waits for `logout`, so it doesn't appear when that rejects.
  const signOut = async () => {
    await useAuthStore.getState().logout()
    toast.success(account('signedOut'))
  }
  // A signed-in user keeps the row even without a service, as signing out must stay possible.
  if (!user && !hasService) return null
  return (
    <div className="ui-field">
      <div>{t('general.account')}</div>
      <div className="flex items-center gap-3">
        <span
          className={`grid size-8 shrink-0 place-content-center rounded-full ${user ? 'bg-accent-soft text-accent-ink' : 'bg-hover text-ink-faint'}`}
        >
          <UserRound aria-hidden className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <div className="truncate">
            {user ? user.nickname || user.email.split('@')[0] : account('notSignedIn')}
          </div>
          <div className="truncate text-xs text-ink-faint">
            {user ? user.email : account('toPublishShared')}
          </div>
        </div>
        {user ? (
          <Button icon={<LogOut aria-hidden />} onClick={() => void signOut()}>
            {account('signOut')}
          </Button>
        ) : (
          <Button
            icon={<UserRound aria-hidden />}
            onClick={() => useAuthStore.getState().openLoginDialog('settings')}
          >
            {account('signIn')}
          </Button>
        )}
      </div>
    </div>
  )
}
