/**
 * Sums up calls of one kind by their number: 3 gives "Read 3 file(s)". Searching by pattern and
 * looking for files by pattern are counted in separate texts.
 */
export const toolGroup = {
  readFiles: 'Read {{count}} file(s)',
  searchedPatterns: 'Searched for {{count}} pattern(s)',
  globbedPatterns: 'Looked for files by {{count}} pattern(s)',
  listedDirs: 'Listed {{count}} folder(s)',
  ranCommands: 'Ran {{count}} command(s)',
  showEarlier: 'Show earlier calls ({{count}})',
}
