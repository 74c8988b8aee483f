/**
 * Labels for viewing and editing a file. `fileName` goes into the question about unsaved changes,
 * so that the user sees which file would lose them.
 */
export const preview = {
  markdownPreview: 'Markdown Preview',
  devServer: 'Dev Server',
  modified: 'modified',
  preview: 'Preview',
  code: 'Code',
  copied: 'Copied',
  noViewer: 'No viewer available for this file type',
  unsavedChanges: 'Unsaved Changes',
  unsavedChangesDesc: 'You have unsaved changes to {{fileName}}. What would you like to do?',
  discard: 'Discard',
}
