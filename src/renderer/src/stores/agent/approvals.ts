/** The runs that wait for the user's answer to a tool call. Nobody draws them, so they are no store's state. */

const waiting = new Map<string, (isAllowed: boolean) => void>()

export function waitForAnswer(sessionId: string, toolCallId: string): Promise<boolean> {
  // Some providers count the ids of their calls anew: an earlier call that still waits under this id is no longer on screen,
  // and is refused.
  answer(sessionId, toolCallId, false)
  return new Promise((resolve) => waiting.set(`${sessionId} ${toolCallId}`, resolve))
}

export function answer(sessionId: string, toolCallId: string, isAllowed: boolean): void {
  const key = `${sessionId} ${toolCallId}`
  waiting.get(key)?.(isAllowed)
  waiting.delete(key)
}
