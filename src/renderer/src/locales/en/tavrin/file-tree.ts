/**
 * Labels the file tree in English. `folder` and `file` are words for `{{type}}`, which gives a
 * question such as: Delete folder "src"?
 */
export const fileTree = {
  selectFolder: 'Select a working folder to view files',
  newFile: 'New File',
  newFolder: 'New Folder',
  deleteConfirm: 'Delete {{type}} "{{name}}"?',
  folder: 'folder',
  file: 'file',
  copyPath: 'Copy path',
  insertPath: 'Insert path into chat',
  closePreview: 'Close preview',
  unableToRead: '(Unable to read file)',
  stats: '{{folders}} folders · {{files}} files',
}
