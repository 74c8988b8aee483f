/** The keys that work everywhere in the window, in the order in which the dialog of shortcuts shows them. */
import type { enSettings } from '../locales/en/settings.ts'
import { useChatStore } from '../stores/chat-store.ts'
import { useUIStore } from '../stores/ui-store.ts'

export interface Shortcut {
  /** As the user reads it: "Ctrl+Shift+N", "Ctrl+↑/↓". */
  keys: string
  /** Names a text under `shortcuts` of the settings. */
  label: keyof typeof enSettings.shortcuts
  /** Missing where a field or dialog handles its key itself and the user is only told about it. */
  run?(press: KeyboardEvent): void
}

export const shortcuts: Shortcut[] = [
  {
    keys: 'Ctrl+N',
    label: 'newConversation',
    run: () => void useChatStore.getState().createSession(useUIStore.getState().mode),
  },
  { keys: 'Ctrl+,', label: 'openSettings', run: () => useUIStore.getState().setSettingsOpen(true) },
]
