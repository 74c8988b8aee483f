/** One task after the other for each key, such as for each chat; those of different keys do not wait for each other. */
export function createTurns() {
  const last = new Map<string, Promise<unknown>>()

  return async function inTurn<Answer>(key: string, task: () => Promise<Answer>): Promise<Answer> {
    const answer = (last.get(key) ?? Promise.resolve()).then(task)
    const settled = answer.catch(() => undefined)
    last.set(key, settled)
    try {
      return await answer
    } finally {
      if (last.get(key) === settled) last.delete(key)
    }
  }
}
