import { PanelLeftOpen } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../stores/ui-store.ts'
import { BotOrigin } from '../bots/BotOrigin.tsx'
import { IconButton } from '../ui/Button.tsx'
import { CopyAsImageButton } from './CopyAsImageButton.tsx'
import { CopyConversationButton } from './CopyConversationButton.tsx'
import { ModeSwitcher } from './ModeSwitcher.tsx'
import { RightPanelToggle } from './RightPanelToggle.tsx'

/** The bar above a conversation: at the left its mode and its bot, at the right what can be done with it. */
export function TopBar() {
  const { t } = useTranslation('layout')
  const isListOpen = useUIStore((state) => state.leftSidebarOpen)
  return (
    <header className="flex h-11 shrink-0 items-center gap-0.5 px-2.5">
      {!isListOpen && (
        <IconButton
          label={t('layout.expandSidebar')}
          icon={<PanelLeftOpen />}
          ref={takeLostFocus}
          onClick={useUIStore.getState().toggleLeftSidebar}
        />
      )}
      <ModeSwitcher />
      <BotOrigin />
      <span className="flex-1" />
      <CopyAsImageButton />
      <CopyConversationButton />
      <RightPanelToggle />
    </header>
  )
}

/** The button that hides the list disappears with it, so this one, which shows the list again, takes over its focus. */
function takeLostFocus(button: HTMLButtonElement | null) {
  if (document.activeElement?.closest('.window-list')) button?.focus()
}
