/** Conversations that come from the chats of bots. */
export const bots = {
  askedAgain: 'It was not answered in time, and the chat was asked to write again.',
  unanswered: 'It was not answered: the bot was stopped.',
  answerAgain: 'Answer again in the chat',
  waiting: 'Messages from the chat that wait for an answer: {{count}}',
  delivered: 'Sent to the chat',
  everybody: 'Mentions everybody',
  undelivered: 'This answer has not reached the chat.',
  stopped: '{{name}} is stopped. Start it, then try again.',
  openSettings: 'Open this bot in the settings',
  atDesk: 'What you write here is answered here. The chat sees it only when the agent sends it there.',
  permissions: 'Permissions',
  thisBot: 'This bot',
  /** Why the bot cannot understand what people say to it. */
  voice: {
    noModel: 'No speech model is chosen: Settings → Model Configuration → Speech Model.',
    notSignedIn: 'The provider of the speech model is not signed in to: Settings → AI Providers.',
    otherFormat: 'The speech model has to be one of an OpenAI-compatible provider.',
  },
  refused: {
    command: '{{name}} may not run commands.',
    read: '{{name}} may not read this.',
    write: '{{name}} may not write there.',
    helper: '{{name}} may not have other agents work for it.',
    otherChat: '{{name}} may not do this for people of another chat.',
    other: '{{name}} may not do this.',
  },
}
