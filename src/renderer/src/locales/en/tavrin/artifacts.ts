/**
 * Names in English the files that the assistant has touched. `{{count}}` gives "2 new" or "3
 * edited", and the line break in `clickCopyDoublePreview` puts the path above the hint.
 */
export const artifacts = {
  noArtifacts: 'No artifacts yet',
  noArtifactsDesc: 'Files created or edited by the assistant will appear here',
  modifiedFiles: 'Modified Files',
  deletedFiles: 'Deleted Files',
  new: '{{count}} new',
  edited: '{{count}} edited',
  clickCopyDoublePreview: '{{path}}\nClick to copy path · Double-click to preview',
  copyPath: 'Copy path',
  preview: 'Preview',
  loading: 'Loading...',
  noPreview: 'Unable to preview this file',
  openInPreview: 'Open in preview panel',
}
