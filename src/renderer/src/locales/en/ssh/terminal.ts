export const terminal = {
  reconnect: 'Reconnect',
  newTab: 'New Terminal',
  closeTab: 'Close',
  search: 'Search',
  findPrevious: 'Previous',
  findNext: 'Next',
  clear: 'Clear',
  disconnectedMessage: 'SSH session disconnected',
  errorMessage: 'Connection error',
}
