import { LogOut, UserRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { hasOverlay } from '../../../features/overlays.ts'
import { useAuthStore } from '../../../stores/auth-store.ts'
import { Button } from '../../ui/Button.tsx'

export function AccountRow() {
  const { t } = useTranslation('settings')
  const user = useAuthStore((state) => state.user)
  if (!user && !hasOverlay('account')) return null
  const signOut = async () => {
    await useAuthStore.getState().logout()
    toast.success('已退出登录')
  }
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
          <div className="truncate">{user ? user.nickname || '用户' : '未登录'}</div>
          <div className="truncate text-xs text-ink-faint">
            {user ? user.email : '登录后可发布技能到共享空间'}
          </div>
        </div>
        {user ? (
          <Button icon={<LogOut aria-hidden />} onClick={() => void signOut()}>
            退出登录
          </Button>
        ) : (
          <Button
            icon={<UserRound aria-hidden />}
            onClick={() => useAuthStore.getState().openLoginDialog('settings')}
          >
            登录
          </Button>
        )}
      </div>
    </div>
  )
}
