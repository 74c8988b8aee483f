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
  addressNotOpened: 'This address could not be opened here',
  answerFailed: 'The answer failed',
  agentFinished: 'The agent has finished its work',
  agentWaits: 'The agent in “{{title}}” waits for your answer',
  teamWaits: 'The team in “{{title}}” waits for you',
  teamWaitsDescription: 'Its lead has worked on its own for a long time. Write a message to let it continue.',
  signIn: {
    noProvider: 'No AI provider is in use',
    addressMissing: 'Address required',
    signInMissing: 'Authentication required',
    hints: {
      oauth: 'Please connect via OAuth in Settings',
      channel: 'Please complete channel login in Settings',
      apiKey: 'Please configure API key in Settings',
      ended: 'Your sign-in is no longer valid: disconnect the provider in Settings, then connect it again',
      ofSession: 'Please sign in to the session provider in Settings',
      address: 'Please enter the address of the provider in Settings',
      noProvider: 'Please configure an AI provider in Settings',
    },
  },
  dismiss: 'click × to dismiss',
  unhandled: 'Unhandled Error',
  compression: {
    began: 'Compressing the context...',
    beganByHandDescription: 'The main model writes a detailed summary',
    done: 'Context compressed',
    doneDescription:
      'The model reads {{to}} messages in place of {{from}}. Your conversation stays as it is.',
    failed: 'Compression failed',
    refused: 'The context cannot be compressed now',
    noSession: 'No conversation is open',
    isRunning: 'The agent is still working. Wait until it has finished.',
    needless: 'Nothing to compress',
    needlessDescription: 'Too little has been said to gain anything',
  },
}
