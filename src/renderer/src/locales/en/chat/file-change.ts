/**
 * Words for a changed file, also where lines are left out: a count of 12 gives "+12 more line(s)".
 * Old content that was not kept has texts of its own, so that its absence is explained.
 */
export const fileChange = {
  new: 'new',
  deleted: 'deleted',
  fileWillBeDeleted: 'File will be deleted',
  moreLines: '+{{count}} more line(s)',
  oldTextMissing: 'It took the place of a file that was no text, or too long to be kept here.',
  oldLinesMissing: '{{count}} more line(s) that went are not kept here',
  unchangedLines: '··· {{count}} unchanged line(s) ···',
}
