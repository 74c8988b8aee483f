import type { ComponentType } from 'react'
import { LoginDialog } from '../components/account/LoginDialog.tsx'
import { ApprovalDialog } from '../components/chat/approval/ApprovalDialog.tsx'
import { CommandPalette } from '../components/command-palette/CommandPalette.tsx'
import { FileDialogHost } from '../components/dialogs/FileDialogHost.tsx'
import { RunTextDialog } from '../components/jobs/RunTextDialog.tsx'
import { NotifyToastContainer } from '../components/notices/NotifyToastContainer.tsx'
import { UnsavedChangesDialog } from '../components/preview/UnsavedChangesDialog.tsx'
import { SettingsDialog } from '../components/settings/quick/SettingsDialog.tsx'
import { KeyboardShortcutsDialog } from '../components/shortcuts/KeyboardShortcutsDialog.tsx'
import { ChangedKeyDialog } from '../components/ssh/connections/ChangedKeyDialog.tsx'
import { ConfirmDialogProvider } from '../components/ui/ConfirmDialogProvider.tsx'

/** Dialogs and notices that can show over any page. Each is always there and decides by itself when to show. */
export const overlays: { id: string; component: ComponentType }[] = [
  { id: 'approval', component: ApprovalDialog },
  { id: 'quick-settings', component: SettingsDialog },
  { id: 'unsaved-changes', component: UnsavedChangesDialog },
  { id: 'changed-key', component: ChangedKeyDialog },
  { id: 'confirm', component: ConfirmDialogProvider },
  { id: 'commands', component: CommandPalette },
  { id: 'account', component: LoginDialog },
  { id: 'shortcuts', component: KeyboardShortcutsDialog },
  { id: 'run-text', component: RunTextDialog },
  { id: 'notices', component: NotifyToastContainer },
  { id: 'file-dialog', component: FileDialogHost },
]
