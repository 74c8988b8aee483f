interface Held {
  value: Promise<unknown>
  users: number
  leave: AbortController
}

export interface Shared<Value> {
  value: Promise<Value>
  release(): void
}

const held = new Map<string, Held>()

/** Loads a value once for all views that show it. The signal aborts when the last of them has gone. */
export function share<Value>(key: string, load: (signal: AbortSignal) => Promise<Value>): Shared<Value> {
  let entry = held.get(key)
  if (!entry) {
    const leave = new AbortController()
    entry = { value: load(leave.signal), users: 0, leave }
    held.set(key, entry)
  }
  const shared = entry
  shared.users++
  return {
    value: shared.value as Promise<Value>,
    release() {
      if (--shared.users) return
      held.delete(key)
      shared.leave.abort()
    },
  }
}
