/** What the user is told about the application itself. */
export const enNotices = {
  connection: {
    replaced: 'Zenthari is open in another window',
    replacedDescription: 'It works in one window at a time. You can go on here instead.',
    useHere: 'Continue here',
    lost: 'Zenthari is no longer running',
    lostDescription: 'Your conversations are kept. Start it again to go on.',
  },
  storage: {
    unread: 'Your conversations could not be read',
    unsaved: 'Your latest changes are not saved yet',
    damaged: {
      conversations: 'Some conversations were damaged; all that could be read is here',
      settings: 'A settings file was damaged, so its settings start anew',
      keptAs: 'The damaged file is kept as {{path}}',
    },
    secretsInMemory: 'Keys last until you quit',
    secretsInMemoryDescription: 'This system offers no protected storage for keys and passwords.',
    secretsRefused: 'Your keys are locked',
    secretsRefusedDescription:
      'The system has not opened its protected storage. Until you unlock it, saved keys are missing and new ones are not kept.',
  },
}
