export const hostKey = {
  title: 'The key of {{name}} has changed',
  description:
    '{{host}} answers with another key than before. Either it was set up anew, or someone stands between you and it. Ask whoever runs it before you go on.',
  before: 'Before',
  now: 'Now',
  trust: 'Trust the new key',
}
