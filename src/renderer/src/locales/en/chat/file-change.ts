export const fileChange = {
  new: 'new',
  deleted: 'deleted',
  fileWillBeDeleted: 'File will be deleted',
  moreLines: '+{{count}} more line(s)',
  unchangedLines: '··· {{count}} unchanged line(s) ···',
}
