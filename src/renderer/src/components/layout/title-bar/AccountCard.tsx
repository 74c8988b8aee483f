/*
 * Builds the three bodies that the account popover can show: one for a signed-in user, one that
 * offers signing in, and one with settings alone. The signed-in and the guest card share the same
 * rows for theme, language and settings, while the sign-in card has its own button for the
 * settings. Nothing here holds state: the rows read the theme context and the settings store, and
 * clicks call actions of the stores.
 */
import { CircleUserRound, Globe, LogOut, Moon, Settings, Sun } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { AccountUser } from '../../../stores/auth/account-api.ts'
import { useAuthStore } from '../../../stores/auth-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Badge } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { nameKeys } from '../../ui/command-key.ts'
import { useTheme } from '../../ui/ThemeProvider.tsx'
import { AccountPicture } from './AccountPicture.tsx'

/**
 * Reads the store at the moment of the click, so the cards need no subscription to the UI store.
 */
const openSettings = () => useUIStore.getState().setSettingsOpen(true)

/**
 * The picture is 14 units high and pulled up by 7, so half of it overlaps the coloured band. An
 * empty nickname counts as none, and the part of the e-mail address before the @ takes its place;
 * the full address follows below in any case.
 */
export function AccountCard({ user: { avatar, nickname, email } }: { user: AccountUser }) {
  const { t } = useTranslation('layout')
  return (
    <>
      <div className="h-10 bg-accent-soft" />
      <div className="-mt-7 flex flex-col items-center px-3 pb-3 text-center">
        <span className="grid size-14 place-content-center overflow-hidden rounded-full bg-raised text-ink-faint">
          <AccountPicture address={avatar} size="large" />
        </span>
        <b className="mt-1.5 max-w-full truncate">{nickname || email.split('@')[0]}</b>
        <span className="max-w-full truncate text-xs text-ink-faint">{email}</span>
        <Badge tone="success" className="mt-1.5">
          {t('titleBar.openSourceEdition')}
        </Badge>
      </div>
      <div className="border-t border-line p-1">
        <SettingRows />
        <CardRow
          icon={<LogOut />}
          label={t('account.signOut')}
          onClick={() => void useAuthStore.getState().logout()}
        />
      </div>
    </>
  )
}

/**
 * The hint of the theme and language rows names what a click switches to, not what is set now.
 * With `zh` set, the row shows English and a click stores `en`; with any other value it shows 中文
 * and stores `zh`.
 */
function SettingRows() {
  const { t } = useTranslation('layout')
  const { theme, setTheme } = useTheme()
  // Taken without a selector, so these rows render again after any change in the settings store.
  const { language, updateSettings } = useSettingsStore()
  // Every theme value but `dark` is treated as light, so a click then leads to dark.
  const isDark = theme === 'dark'
  return (
    <>
      <CardRow
        icon={isDark ? <Sun /> : <Moon />}
        label={t('titleBar.theme')}
        hint={isDark ? t('titleBar.themeLight') : t('titleBar.themeDark')}
        onClick={() => setTheme(isDark ? 'light' : 'dark')}
      />
      <CardRow
        icon={<Globe />}
        label={t('titleBar.language')}
        hint={language === 'zh' ? 'English' : '中文'}
        onClick={() => updateSettings({ language: language === 'zh' ? 'en' : 'zh' })}
      />
      <CardRow icon={<Settings />} label={nameKeys(t('topbar.settings'))} onClick={openSettings} />
    </>
  )
}

/** Shown while there is no service to sign in to. */
export const GuestCard = () => (
  <div className="p-1">
    <SettingRows />
  </div>
)

/**
 * Asks for a sign-in by opening the login dialog; the card itself collects no credentials. It has
 * no theme or language rows, so those are reached through the settings button.
 */
export function SignInCard() {
  const { t } = useTranslation('layout')
  return (
    <div className="flex flex-col items-center gap-2 p-4 text-center">
      <CircleUserRound aria-hidden className="size-8 text-ink-faint" />
      <b>{t('account.notSignedIn')}</b>
      <p className="text-xs text-ink-faint">{t('account.toPublish')}</p>
      <Button variant="primary" className="w-full" onClick={() => useAuthStore.getState().openLoginDialog()}>
        {t('account.signIn')}
      </Button>
      <Button className="w-full" onClick={openSettings}>
        {nameKeys(t('topbar.settings'))}
      </Button>
    </div>
  )
}

/**
 * Without a `hint` the label takes the whole row; a long label is cut off before the hint gives
 * way.
 */
interface CardRowProps {
  icon: ReactNode
  label: string
  hint?: string
  onClick(): void
}

function CardRow({ icon, label, hint, onClick }: CardRowProps) {
  return (
    <button type="button" className="ui-option w-full text-left hover:bg-hover" onClick={onClick}>
      {icon}
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {hint && <span className="text-xs text-ink-faint">{hint}</span>}
    </button>
  )
}
