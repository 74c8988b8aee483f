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
    // Teams work there for the chat alone.
    if (role === 'user' && !isResults(row)) isFromChat = source === 'bot' || source === 'team'
    // It may go on after its owner has asked something in between, or say by itself what came of a job.
    if (role === 'assistant' && source === 'bot') isFromChat = true
    return isFromChat
  })
}
