/*
 * Lists the commands that concern the window as a whole, such as its panels, theme and settings.
 * The list is a snapshot: the theme's icon and the presence of the right panel's row follow the
 * state at the call, and go stale unless the list is built again.
 */
import { Keyboard, Moon, PanelLeft, PanelRight, Plus, Settings, Sun, Upload } from 'lucide-react'
import { hasRightPanel, useUIStore } from '../../stores/ui-store.ts'
import { importConversations } from '../session-list/import-conversations.ts'
import { startConversation } from '../session-list/open-session.ts'
import { toggleTheme } from '../shortcuts/window-keys.ts'
import { getResolvedTheme } from '../ui/ThemeProvider.tsx'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

export function windowCommands(): Command[] {
  // The store's functions are handed on as `run` without their object, so they must not rely on
  // `this`.
  const ui = useUIStore.getState()
  return [
    {
      label: paletteText('newChat'),
      icon: Plus,
      keys: 'Ctrl+N',
      run: startConversation,
    },
    {
      label: paletteText('openSettings'),
      icon: Settings,
      keys: 'Ctrl+,',
      run: () => ui.setSettingsOpen(true),
    },
    {
      label: paletteText('keyboardShortcuts'),
      icon: Keyboard,
      keys: 'Ctrl+/',
      run: () => ui.setShortcutsOpen(true),
    },
    {
      label: paletteText('toggleTheme'),
      icon: getResolvedTheme() === 'dark' ? Sun : Moon,
      keys: 'Ctrl+Shift+D',
      run: toggleTheme,
    },
    {
      label: paletteText('toggleSidebar'),
      icon: PanelLeft,
      keys: 'Ctrl+B',
      run: ui.toggleLeftSidebar,
    },
    ...(hasRightPanel(ui) ? [panelCommand()] : []),
    {
      label: paletteText('importSessions'),
      icon: Upload,
      keys: 'Ctrl+Shift+O',
      run: importConversations,
    },
  ]
}

/**
 * A function and not a constant, so that the label is translated at each call and not once when
 * the module loads.
 */
const panelCommand = (): Command => ({
  label: paletteText('toggleRightPanel'),
  icon: PanelRight,
  keys: 'Ctrl+Shift+B',
  run: useUIStore.getState().toggleRightPanel,
})
