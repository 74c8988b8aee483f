/*
 * Shows or hides the right panel. The button is drawn only while `hasRightPanel` holds for the UI
 * state; its icon and `aria-expanded` follow `rightPanelOpen`, whoever changed it.
 */
import { PanelRightClose, PanelRightOpen } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { hasRightPanel, useUIStore } from '../../stores/ui-store.ts'
import { IconButton } from '../ui/Button.tsx'

export function RightPanelToggle() {
  const { t } = useTranslation('layout')
  const isOpen = useUIStore((state) => state.rightPanelOpen)
  const isUseful = useUIStore(hasRightPanel)
  return (
    isUseful && (
      <IconButton
        label={t('topbar.togglePanel')}
        icon={isOpen ? <PanelRightClose /> : <PanelRightOpen />}
        aria-expanded={isOpen}
        onClick={useUIStore.getState().toggleRightPanel}
      />
    )
  )
}
