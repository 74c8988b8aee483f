/** What the keys of the window do with the window itself. */
import { toast } from 'sonner'
import { type PanelTab, panelTabs } from '../../features/panel-tabs.ts'
import { withValue } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { hasRightPanel, isChatHidden, useUIStore } from '../../stores/ui-store.ts'
import { chooseMode } from '../layout/choose-mode.ts'
import { shownModes } from '../layout/modes.ts'
import { confirm } from '../ui/confirm.ts'
import { chooseTheme, getResolvedTheme } from '../ui/ThemeProvider.tsx'

const ui = useUIStore.getState
const settings = useSettingsStore.getState

export function openSettings(): void {
  ui().openSettingsPage()
}

export function chooseModeByKey({ key }: KeyboardEvent): void {
  const mode = shownModes(settings().devMode)[Number(key) - 1]
  if (mode && !isChatHidden(ui())) chooseMode(mode.value)
}

export function toggleRightPanel(): void {
  if (hasRightPanel(ui())) ui().toggleRightPanel()
}

export function cycleRightPanelTab(): void {
  const { rightPanelOpen, rightPanelTab, setRightPanelTab } = ui()
  if (!rightPanelOpen) {
    toggleRightPanel()
    return
  }
  // Only tabs that the panel shows now are reached: each tab decides by itself whether it is offered.
  const isOffered = ({ id }: PanelTab) => document.querySelector(`.workspace-panel [role=tab][id$="-${id}"]`)
  const last = panelTabs.findIndex(({ id }) => id === rightPanelTab)
  const next = [...panelTabs.slice(last + 1), ...panelTabs].find(isOffered)
  if (next) setRightPanelTab(next.id)
}

export async function toggleAutoApprove(): Promise<void> {
  const title = texts.t('layout.autoApproveConfirm', { ns: 'layout' })
  const wasOn = settings().autoApprove
  if (!wasOn && !(await confirm({ title }))) return
  settings().updateSettings({ autoApprove: !wasOn })
  toast.success(texts.t(wasOn ? 'layout.autoApproveOff' : 'layout.autoApproveOn', { ns: 'layout' }))
}

export function toggleTheme(): void {
  const theme = getResolvedTheme() === 'dark' ? 'light' : 'dark'
  settings().updateSettings({ theme })
  chooseTheme(theme)
  toast.success(
    withValue(texts.t('layout.theme', { ns: 'layout' }), texts.t(`general.${theme}`, { ns: 'settings' })),
  )
}

/** Whether the user is typing: keys such as Ctrl+Home then lead to the ends of the text, not to those of the page. */
export function isWritingText(): boolean {
  const { activeElement } = document
  return activeElement instanceof HTMLInputElement || activeElement instanceof HTMLTextAreaElement
    ? activeElement.value !== ''
    : activeElement instanceof HTMLElement && activeElement.isContentEditable
}

/** The first region that scrolls, as the window is laid out: the session list, else what the page shows. */
export function scrollToEnd({ key }: KeyboardEvent): void {
  const region = [...document.querySelectorAll('.window *')].find(
    (element) =>
      element.scrollHeight > element.clientHeight &&
      /auto|scroll/.test(getComputedStyle(element).overflowY) &&
      element.checkVisibility(),
  )
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  const behavior = isCalm ? 'instant' : 'smooth'
  region?.scrollTo({ top: key === 'Home' ? 0 : region.scrollHeight, behavior })
}
