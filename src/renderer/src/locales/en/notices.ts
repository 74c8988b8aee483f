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
  answerFailed: 'The answer failed',
  signIn: {
    keyMissing: 'API key required',
    signInMissing: 'Authentication required',
    hints: {
      oauth: 'Please connect via OAuth in Settings',
      channel: 'Please complete channel login in Settings',
      apiKey: 'Please configure API key in Settings',
      ofSession: 'Please sign in to the session provider in Settings',
      noProvider: 'Please configure an AI provider in Settings',
    },
  },
  dismiss: 'click × to dismiss',
  unhandled: 'Something went wrong',
  compression: {
    began: 'Compressing the context...',
    beganDescription: 'Earlier messages become a summary',
    beganByHandDescription: 'The main model writes a detailed summary',
    done: 'Context compressed',
    doneDescription: '{{from}} messages → {{to}} (what matters is kept)',
    failed: 'Compression failed',
    refused: 'The context cannot be compressed now',
    noSession: 'No conversation is open',
    isRunning: 'The agent is still working. Wait until it has finished.',
    tooShort: 'It takes at least {{least}} messages (now {{count}})',
    tooSoon: 'Little was said since the last time. Go on with the conversation first.',
    needless: 'Nothing to compress',
    needlessDescription: 'There are too few messages to gain anything',
  },
}
