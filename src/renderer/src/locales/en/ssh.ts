/*
 * Gathers the English texts for SSH into one object. General labels stand in it directly, while
 * each larger part, such as the form or the uploads, comes from its own module and becomes a
 * nested group.
 */
import { fileExplorer } from './ssh/file-explorer.ts'
import { folders } from './ssh/folders.ts'
import { form } from './ssh/form.ts'
import { groupDialog } from './ssh/group-dialog.ts'
import { hostKey } from './ssh/host-key.ts'
import { list } from './ssh/list.ts'
import { explained, reason } from './ssh/reason.ts'
import { terminal } from './ssh/terminal.ts'
import { uploads } from './ssh/uploads.ts'

/**
 * The nested groups use shorthand properties, so the name of an import is also part of the key:
 * renaming `hostKey` would move `hostKey.title`. `terminalLabel` is a text beside the group
 * `terminal`, since one key cannot be both. `reason` is looked up by failure code and mostly
 * passes on `{{error}}`, whereas `explained` has a full sentence for each `SshFailureReason`.
 */
export const enSsh = {
  title: 'SSH Management',
  connections: 'Servers',
  groups: 'Groups',
  newConnection: 'Add Server',
  newGroup: 'New Group',
  editConnection: 'Edit Server',
  deleteConnection: 'Delete Server',
  testConnection: 'Test Connection',
  connect: 'Connect',
  openTerminal: 'Open terminal',
  disconnect: 'Disconnect',
  connected: 'Connected',
  disconnected: 'Disconnected',
  connecting: 'Connecting...',
  connectionFailed: 'Connection Failed',
  connectionSuccess: 'Connection Successful',
  terminalLabel: 'Terminal',
  noConnections: 'No servers yet',
  noConnectionsDesc: 'Add your first server to get started',
  ungrouped: 'Ungrouped',
  selectConnection: 'Select a server',
  selectConnectionDesc: 'Choose a server from the list to view details or connect',
  deleteGroup: 'Delete Group',
  confirmDelete: 'Are you sure you want to delete this server?',
  confirmDeleteGroup: 'Are you sure you want to delete this group? Its servers will be moved to ungrouped.',
  testing: 'Testing...',
  saved: 'Server saved',
  deleted: 'Server deleted',
  groupCreated: 'Group created',
  groupDeleted: 'Group deleted',
  groupRenamed: 'Group renamed',
  form,
  groupDialog,
  terminal,
  fileExplorer,
  folders,
  list,
  hostKey,
  reason,
  explained,
  uploads,
}
