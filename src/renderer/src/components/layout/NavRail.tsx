/*
 * Draws the rail of buttons that lead to the conversations and the full pages. An entry of `pages`
 * that has a `rail` gets a button, and the fields of `rail` travel to it as props. The buttons
 * keep no state: which one is current is derived from the UI store.
 */
import { MessageSquare } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { version } from '../../../../../package.json'
import { findOpenPage, type Page, pages } from '../../features/pages.ts'
import { type UIState, useUIStore } from '../../stores/ui-store.ts'
import { Tooltip } from '../ui/Tooltip.tsx'
import { useRoom } from './room.ts'

/** Leads from the conversations to the full pages and back. */
export function NavRail() {
  const { t } = useTranslation(['layout', 'settings'])
  const isListShown = useUIStore(isListChosen)
  return (
    <nav aria-label={t('settings:shortcuts.navigation')} className="window-rail">
      <RailButton
        label={t('navRail.conversations')}
        icon={<MessageSquare />}
        isCurrent={isListShown}
        onClick={toggleConversations}
      />
      {pages.map(({ id, rail }) => rail && <PageButton key={id} id={id} {...rail} />)}
      <small>v{version}</small>
    </nav>
  )
}

/**
 * A list that is open beside another nav item does not count as chosen.
 */
const isListChosen = (ui: UIState) => ui.activeNavItem === 'chat' && ui.leftSidebarOpen

/** Leaves every full page. Where none was open, it shows the list of conversations or hides it. */
function toggleConversations() {
  // A snapshot from before `closePages`, so `wasShown` and `isBack` describe the window in which
  // the user clicked. A page without a `rail` does not count as one to come back from.
  const ui = useUIStore.getState()
  const wasShown = isListChosen(ui)
  const isBack = findOpenPage(ui)?.rail !== undefined
  ui.closePages()
  // Where it lies over the page, the list would hide what the user comes back to.
  if (isBack ? useRoom.getState().over.list : wasShown) ui.setLeftSidebarOpen(false)
  else ui.setActiveNavItem('chat')
}

type PageButtonProps = Pick<Page, 'id'> & NonNullable<Page['rail']>

/**
 * `useIsShown` may be a hook, so it is called in each render, after the others and without a
 * condition.
 */
function PageButton({ id, label, icon: Icon, open, useIsShown = always }: PageButtonProps) {
  const { t } = useTranslation('layout')
  const isOpen = useUIStore((ui) => findOpenPage(ui)?.id === id)
  return (
    useIsShown() && (
      <RailButton label={t(`navRail.${label}`)} icon={<Icon />} isCurrent={isOpen} onClick={open} />
    )
  )
}

/**
 * The default for pages without a `useIsShown` of their own.
 */
const always = () => true

interface RailButtonProps {
  label: string
  icon: ReactNode
  isCurrent: boolean
  onClick(): void
}

function RailButton({ label, icon, isCurrent, onClick }: RailButtonProps) {
  return (
    <Tooltip content={label} side="right">
      <button type="button" aria-label={label} aria-current={isCurrent || undefined} onClick={onClick}>
        {icon}
      </button>
    </Tooltip>
  )
}
