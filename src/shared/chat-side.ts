/**
 * A bot's conversation has two sides: the people of its chat, and its owner in the window. What the owner asks there, and the
 * answers to it, are nothing for the chat.
 */
interface Message {
  role: string
  source?: string | null | undefined
}

/** `isResults` tells the messages of the role "user" that only hold results of tools. */
export function keepChatMessages<Row extends Message>(rows: Row[], isResults: (row: Row) => boolean): Row[] {
  let isFromChat = false
  return rows.filter((row) => {
    const { role, source } = row
    if (source === 'chat_summary') return true
    // Other summaries than "chat_summary" hold what both sides have said, and jobs may come from anywhere.
    if (role === 'system' || source === 'summary' || source === 'job') return false
    // An answer of one side may follow a message of the other, so its own `source` decides. Results of tools belong to the
    // answer before them.
    if (role === 'assistant') isFromChat = source === 'bot'
    // In a bot's conversation, teams work only for the chat.
    else if (!isResults(row)) isFromChat = source === 'bot' || source === 'team'
    return isFromChat
  })
}
