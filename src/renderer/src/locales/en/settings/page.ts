export const page = {
  title: 'Settings',
  subtitle: 'Preferences & Model Settings',
  poweredBy: 'Powered by Zenthari',
}
