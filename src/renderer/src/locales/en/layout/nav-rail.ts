/**
 * Names of the main places in the application, one short label for each.
 */
export const navRail = {
  conversations: 'Conversations',
  skills: 'Skills',
  translate: 'Translate',
  ssh: 'SSH',
  settings: 'Settings',
}
