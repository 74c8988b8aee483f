/** The few words that the controls themselves need. */
export const enControls = {
  showText: 'Show',
  hideText: 'Hide',
  loading: 'Loading',
  notices: 'Notifications',
  closeNotices: 'Close all {{count}}',
  picture: {
    tooLarge: 'too large to be shown here',
    openOutside: 'Open in another program',
    openFailed: 'The file could not be opened',
  },
}
