export const toolGroup = {
  readFiles: 'Read {{count}} files',
  searchedPatterns: 'Searched {{count}} patterns',
  globbedPatterns: 'Globbed {{count}} patterns',
  listedDirs: 'Listed {{count}} directories',
  ranCommands: 'Ran {{count}} commands',
  showEarlier: 'Show earlier calls ({{count}})',
}
