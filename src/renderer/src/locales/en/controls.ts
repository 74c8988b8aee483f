/** The few words that the controls themselves need. */
export const enControls = {
  showText: 'Show',
  hideText: 'Hide',
  loading: 'Loading',
  notices: 'Notifications',
}
