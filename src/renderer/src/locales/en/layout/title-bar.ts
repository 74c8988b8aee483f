/**
 * Texts for the user's profile, theme and language. `pending` brings its own brackets to stand
 * behind another text: 2 gives "(2 pending)".
 */
export const titleBar = {
  changeAvatar: 'Change Avatar',
  namePlaceholder: 'Enter your name',
  defaultName: 'User',
  openSourceEdition: 'Open Source',
  theme: 'Theme',
  themeLight: 'Light',
  themeDark: 'Dark',
  language: 'Language',
  showWindow: 'Show App',
  pending: '({{count}} pending)',
}
