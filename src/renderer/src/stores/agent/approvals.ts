/** The runs that wait for the user's answer to a tool call. Nobody draws them, so they are no store's state. */

type Answer = (isAllowed: boolean) => void

const waiting = new Map<string, Map<string, Answer>>()

export function waitForAnswer(sessionId: string, toolCallId: string): Promise<boolean> {
  // Some providers count their ids anew: whoever waited under this one is no longer on screen.
  answer(sessionId, toolCallId, false)
  return new Promise((resolve) => {
    const calls = waiting.get(sessionId) ?? new Map<string, Answer>()
    waiting.set(sessionId, calls.set(toolCallId, resolve))
  })
}

export function isWaiting(sessionId: string, toolCallId: string): boolean {
  return waiting.get(sessionId)?.has(toolCallId) ?? false
}

export function answer(sessionId: string, toolCallId: string, isAllowed: boolean): void {
  const calls = waiting.get(sessionId)
  calls?.get(toolCallId)?.(isAllowed)
  calls?.delete(toolCallId)
}

export function denyAll(sessionId: string): void {
  for (const deny of waiting.get(sessionId)?.values() ?? []) deny(false)
  waiting.delete(sessionId)
}
