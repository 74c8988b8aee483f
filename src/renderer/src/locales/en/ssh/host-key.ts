/**
 * Warns in English that a host shows another key, sets both keys side by side, and offers to
 * replace the old one or keep both.
 */
export const hostKey = {
  title: 'The key of {{name}} has changed',
  description:
    '{{host}} answers with another key than before. Either it was set up anew, or someone stands between you and it. Ask whoever runs it before you go on.',
  before: 'Before',
  now: 'Now',
  oneOfSeveral: 'Several machines answer to this name: go on trusting the key from before, too',
  trust: 'Trust the new key',
}
