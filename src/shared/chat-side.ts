/**
 * A bot's conversation has two sides: the people of its chat, and its owner in the window. What the owner asks there, and the
 * answers to it, are nothing for the chat.
 */
interface Message {
  role: string
  source?: string | null | undefined
}

/** `isResults`: a message in the user's place that only holds what tools have answered. */
export function keepChatMessages<Row extends Message>(rows: Row[], isResults: (row: Row) => boolean): Row[] {
  let isFromChat = false
  return rows.filter((row) => {
    const { role, source } = row
    if (source === 'chat_summary') return true
    // The other summaries know both sides, and jobs may come from anywhere.
    if (role === 'system' || source === 'summary' || source === 'job') return false
    // Either agent may go on behind a word of the other. What tools have answered belongs to the one before.
    if (role === 'assistant') isFromChat = source === 'bot'
    // Teams work there for the chat alone.
    else if (!isResults(row)) isFromChat = source === 'bot' || source === 'team'
    return isFromChat
  })
}
