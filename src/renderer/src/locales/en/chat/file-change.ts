export const fileChange = {
  new: 'new',
  deleted: 'deleted',
  fileWillBeDeleted: 'File will be deleted',
  moreLines: '+{{count}} more lines',
  unchangedLines: '··· {{count}} unchanged lines ···',
}
