/*
 * Draws the column beside the settings: a way back, the headings and a button for each panel that
 * has an icon. A click writes the panel's id to the UI store, and the page passes the new panel
 * back as `current`.
 */
import { ArrowLeft } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { type SettingsPanel, settingsPanels } from '../../../features/settings-panels.ts'
import { useUIStore } from '../../../stores/ui-store.ts'

export function SettingsMenu({ current }: { current: SettingsPanel['id'] }) {
  const { t } = useTranslation('settings')
  // Just the current button has the ref, so React calls `takeLostFocus` when the menu appears and
  // when another panel becomes current.
  return (
    <aside className="settings-menu">
      <button type="button" onClick={useUIStore.getState().closePages}>
        <ArrowLeft aria-hidden />
        {t('page.back')}
      </button>
      <h1>{t('page.title')}</h1>
      <p>{t('page.subtitle')}</p>
      <nav aria-label={t('page.title')}>
        {settingsPanels.map(
          ({ id, icon: Icon }) =>
            Icon && (
              <button
                key={id}
                type="button"
                aria-current={id === current || undefined}
                ref={id === current ? takeLostFocus : undefined}
                onClick={() => useUIStore.getState().setSettingsTab(id)}
              >
                <Icon aria-hidden />
                <span className="truncate">{t(`${id}.title`)}</span>
              </button>
            ),
        )}
      </nav>
      <footer>{t('page.poweredBy')}</footer>
    </aside>
  )
}

/**
 * Puts the focus into the menu if it was on the page before, or is in the list of conversations, which is about to
 * disappear.
 */
function takeLostFocus(button: HTMLButtonElement | null) {
  const { activeElement } = document
  // The browser makes the body active once the focused element is gone. React also calls a ref
  // with null when it detaches it, hence `button?.`.
  if (activeElement === document.body || activeElement?.closest('.window-list')) button?.focus()
}
