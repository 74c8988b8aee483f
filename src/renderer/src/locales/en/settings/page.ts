/**
 * Gives the English frame of the settings page: heading, way back and footer.
 */
export const page = {
  back: 'Back',
  title: 'Settings',
  subtitle: 'Preferences & Model Settings',
  poweredBy: 'Powered by Zenthari',
}
