import { PanelRightClose, PanelRightOpen } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { showsConversation, useUIStore } from '../../stores/ui-store.ts'
import { IconButton } from '../ui/Button.tsx'

/** A conversation in "chat" mode has no tools, and so nothing to show there; other pages have no such panel. */
export function RightPanelToggle() {
  const { t } = useTranslation('layout')
  const isOpen = useUIStore((state) => state.rightPanelOpen)
  const isUseful = useUIStore((state) => showsConversation(state) && state.mode !== 'chat')
  return (
    isUseful && (
      <IconButton
        label={t('topbar.togglePanel')}
        icon={isOpen ? <PanelRightClose /> : <PanelRightOpen />}
        onClick={useUIStore.getState().toggleRightPanel}
      />
    )
  )
}
