/**
 * Labels the list of servers in English; `online` and `reachable` are separate states, as are
 * `offline` and `unreachable`.
 */
export const list = {
  host: 'Host',
  status: 'Status',
  actions: 'Actions',
  online: 'Online',
  reachable: 'Reachable',
  unreachable: 'Unreachable',
  offline: 'Offline',
  refresh: 'Refresh',
  addGroup: 'Add Group',
  addServer: 'Add Server',
  allConnections: 'All Servers',
  backToList: 'Back',
}
