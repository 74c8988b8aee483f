/** Conversations that come from the chats of bots. */
export const bots = {
  undelivered: 'This answer has not reached the chat.',
}
