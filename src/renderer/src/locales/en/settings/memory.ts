/**
 * Supplies the English texts for editing the global memory file: its path, the state of the
 * editor, and what came of loading or saving. `{{time}}` and `{{error}}` are filled in by the
 * caller; a placeholder without a value stays visible as it is written. Unlike the labels,
 * `template` is content for the file itself, so its line breaks and headings count. It holds
 * neither double braces nor a "(s)" after a letter, so filling leaves it unaltered.
 */
export const memory = {
  title: 'Global Memory',
  subtitle: 'Manage ~/.Zenthari/MEMORY.md for durable cross-conversation memory',
  pathLabel: 'Memory file path',
  pathUnavailable: 'Path unavailable',
  resolvePathFailed: 'Failed to resolve ~/.Zenthari/MEMORY.md',
  reloadAction: 'Reload',
  effectiveHint:
    'Changes take effect on the next agent request because system prompts reload MEMORY.md each run.',
  editorLabel: 'MEMORY.md content',
  editorPlaceholder: 'Write durable memory here...',
  unsavedChanges: 'Unsaved changes',
  upToDate: 'Up to date',
  lastSavedAt: 'Saved at {{time}}',
  missingFileHint:
    'MEMORY.md does not exist yet. A starter template is loaded; click Save to create the file.',
  saveAction: 'Save',
  savingAction: 'Saving...',
  resetAction: 'Reset',
  saved: 'Global memory saved',
  loadFailed: 'Failed to load MEMORY.md: {{error}}',
  saveFailed: 'Failed to save MEMORY.md: {{error}}',
  changedConfirm:
    'MEMORY.md has changed since it was read here, perhaps by an agent. Replace it with your text?',
  /** The text that the editor offers when there is no file yet. */
  template: `# MEMORY.md

This file stores global durable memory shared across Zenthari conversations.

## Stable Preferences

- Record preferences here that should persist across projects.

## Durable Decisions

- Record decisions and workflow habits here that are worth reusing.

## Long-lived Context

- Record long-term facts and defaults here (non-sensitive only).

## Do Not Store

- Secrets, API keys or credentials.
- Temporary debugging notes or one-off task context.
`,
}
