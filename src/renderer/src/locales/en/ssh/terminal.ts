export const terminal = {
  reconnect: 'Reconnect',
  newTab: 'New Terminal',
  closeTab: 'Close',
  search: 'Search',
  clear: 'Clear',
  disconnectedMessage: 'SSH session disconnected',
  errorMessage: 'Connection error',
}
