/** The keys of the window, in the order in which the dialog of shortcuts shows them. */
import { togglePalette } from '../components/command-palette/palette-state.ts'
import { isAnythingOver } from '../components/layout/room.ts'
import { sessionOnScreen } from '../components/layout/session-on-screen.ts'
import { deleteAllSessions } from '../components/session-list/delete-session.ts'
import { importConversations } from '../components/session-list/import-conversations.ts'
import { startConversation } from '../components/session-list/open-session.ts'
import {
  clearConversation,
  copyWholeConversation,
  duplicateSession,
  exportConversation,
  selectNeighbour,
  startInNextMode,
  togglePin,
} from '../components/shortcuts/session-keys.ts'
import {
  chooseModeByKey,
  cycleRightPanelTab,
  isWritingText,
  openSettings,
  scrollToEnd,
  toggleAutoApprove,
  toggleRightPanel,
  toggleTheme,
} from '../components/shortcuts/window-keys.ts'
import { isMac } from '../components/ui/command-key.ts'
import { stopStreaming } from '../lib/agent/run-control.ts'
import { backUpSessions } from '../lib/session-backup/back-up-sessions.ts'
import type { shortcuts as texts } from '../locales/en/settings/shortcuts.ts'
import { useAgentStore } from '../stores/agent-store.ts'
import { hasTeamAtWork, useTeamStore } from '../stores/team-store.ts'
import { useUIStore } from '../stores/ui-store.ts'

/**
 * The entries of one group stand together in the table below. Those of 'toolPermissions' have no
 * `run`, so they only tell the user about keys that are handled elsewhere.
 */
export type ShortcutGroup = 'general' | 'navigation' | 'chatGroup' | 'toolPermissions'

/**
 * An entry can go three ways: 'Shift+Enter' is only described, 'Ctrl+N' also acts, and 'Escape'
 * acts under a condition that is worked out when it is asked for, not when the table is built.
 */
export interface Shortcut {
  group: ShortcutGroup
  /** As the user reads it: "Ctrl+Shift+N", "Ctrl+↑/↓". */
  keys: string
  /**
   * Has to be a key of the English texts, so a misspelt label fails the type check. The texts are
   * imported as a type only and add nothing to the running code.
   */
  label: keyof typeof texts
  /** Missing where a field or dialog handles the key itself, and the user is only told about it. */
  run?(press: KeyboardEvent): void
  /** While this is false, the shortcut leaves its key to others. */
  isUseful?(): boolean
}

/**
 * The function itself, not its result: each `ui()` reads the store as it is at the press of the
 * key. A state kept here would stay the one from when this module was loaded.
 */
const ui = useUIStore.getState
/** Whether Escape has something to stop in the conversation on screen. Behind another page, work goes on. */
const isAtWork = () => {
  // Asked anew each time, since the user may have changed conversations since the last press.
  // Without a session the answer is false before the stores of runs and teams are looked at.
  const session = sessionOnScreen()
  // Escape first closes what lies over the conversation.
  if (!session || isAnythingOver()) return false
  // Looked up by the session's id, so a run in another conversation does not claim Escape. A
  // session without an entry, or with one other than 'running', counts as not running.
  const isRunning = useAgentStore.getState().runningSessions[session.id] === 'running'
  // Either is enough: a team may still be at work while the session itself has no run marked as
  // 'running', and Escape must be taken then too.
  return isRunning || hasTeamAtWork(useTeamStore.getState(), session.id)
}

/**
 * A function named directly in `run` is handed the key press as its first argument, which is how
 * one entry can serve several keys, as in 'Ctrl+1/2/3'. Wrap a function in an arrow, as with
 * `setShortcutsOpen`, when it takes an argument of another kind.
 */
export const shortcuts: Shortcut[] = [
  { group: 'general', keys: 'Ctrl+N', label: 'newConversation', run: startConversation },
  { group: 'general', keys: 'Ctrl+Shift+N', label: 'newSessionNextMode', run: startInNextMode },
  { group: 'general', keys: 'Ctrl+D', label: 'duplicateSession', run: duplicateSession },
  { group: 'general', keys: 'Ctrl+P', label: 'pinUnpinSession', run: togglePin },
  { group: 'general', keys: 'Ctrl+,', label: 'openSettings', run: openSettings },
  { group: 'general', keys: 'Ctrl+/', label: 'keyboardShortcuts', run: () => ui().setShortcutsOpen(true) },
  { group: 'general', keys: 'Ctrl+Shift+A', label: 'toggleAutoApprove', run: toggleAutoApprove },
  { group: 'general', keys: 'Ctrl+Shift+Del', label: 'deleteAllSessions', run: deleteAllSessions },
  { group: 'general', keys: 'Ctrl+Shift+D', label: 'toggleTheme', run: toggleTheme },
  { group: 'general', keys: 'Ctrl+Shift+S', label: 'backupSessions', run: backUpSessions },
  { group: 'general', keys: 'Ctrl+Shift+O', label: 'importSessions', run: importConversations },

  { group: 'navigation', keys: 'Ctrl+B', label: 'toggleSidebar', run: () => ui().toggleLeftSidebar() },
  {
    group: 'navigation',
    keys: 'Ctrl+Shift+B',
    label: 'toggleRightPanel',
    run: toggleRightPanel,
  },
  { group: 'navigation', keys: 'Ctrl+K', label: 'commandPalette', run: togglePalette },
  {
    group: 'navigation',
    keys: 'Ctrl+↑/↓',
    label: 'prevNextSession',
    run: selectNeighbour,
    // On a Mac, these are the only keys that go to the ends of a text.
    isUseful: () => !(isMac && isWritingText()),
  },
  { group: 'navigation', keys: 'Ctrl+1/2/3', label: 'switchMode', run: chooseModeByKey },
  {
    group: 'navigation',
    keys: 'Ctrl+Home/End',
    label: 'scrollTopBottom',
    run: scrollToEnd,
    // In a text, these keys take the cursor to its start or end, so the field keeps them on every
    // system. The arrows above are given up only on a Mac.
    isUseful: () => !isWritingText(),
  },
  {
    group: 'navigation',
    keys: 'Ctrl+Shift+T',
    label: 'cycleRightTab',
    run: cycleRightPanelTab,
  },
  { group: 'navigation', keys: 'Shift+Esc', label: 'leaveTerminal' },

  { group: 'chatGroup', keys: 'Enter', label: 'sendMessage' },
  { group: 'chatGroup', keys: 'Ctrl+Enter', label: 'sendMessageAlt' },
  { group: 'chatGroup', keys: 'Shift+Enter', label: 'newLine' },
  { group: 'chatGroup', keys: '↑/↓', label: 'inputHistory' },
  { group: 'chatGroup', keys: 'Escape', label: 'stopStreaming', run: stopStreaming, isUseful: isAtWork },
  { group: 'chatGroup', keys: 'Ctrl+L', label: 'clearConversation', run: clearConversation },
  { group: 'chatGroup', keys: 'Ctrl+Shift+E', label: 'exportConversation', run: exportConversation },
  { group: 'chatGroup', keys: 'Ctrl+Shift+C', label: 'copyConversation', run: copyWholeConversation },

  { group: 'toolPermissions', keys: 'Y', label: 'allowTool' },
  { group: 'toolPermissions', keys: 'N', label: 'denyTool' },
  { group: 'toolPermissions', keys: 'Esc', label: 'denyAndStop' },
]
