/**
 * Labels the SSH terminal in English; `leave` names a key combination, so it has to change
 * together with the keys that the terminal handles.
 */
export const terminal = {
  reconnect: 'Reconnect',
  newTab: 'New Terminal',
  closeTab: 'Close',
  search: 'Search',
  findPrevious: 'Previous',
  findNext: 'Next',
  clear: 'Clear',
  leave: 'To leave the terminal, press Shift+Escape.',
  disconnectedMessage: 'SSH session disconnected',
  errorMessage: 'Connection error',
}
