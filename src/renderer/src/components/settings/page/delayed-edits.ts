/**
 * Stores edits of an entry once the user pauses, since for each change the host writes its whole list and asks the protected
 * storage. They are stored even if another entry is shown by then.
 */
interface Edits<Patch> {
  patch: Patch
  timer: ReturnType<typeof setTimeout>
}

const REST_MS = 500

/** `change` stores the edits, and tells the user by itself when that fails. */
export function createDelayedEdits<Patch extends object>(
  change: (id: string, patch: Patch) => Promise<void>,
) {
  const waiting = new Map<string, Edits<Patch>>()
  let lastSave = Promise.resolve()

  /** Stores the waiting edits of an entry at once, for example before it is used. */
  const save = (id: string): Promise<void> => {
    const edits = waiting.get(id)
    if (!edits) return lastSave
    clearTimeout(edits.timer)
    waiting.delete(id)
    // Each save waits for the one before, so that an older text can't replace a later one.
    lastSave = lastSave.then(() => change(id, edits.patch))
    return lastSave
  }

  globalThis.addEventListener?.('pagehide', () => {
    for (const id of waiting.keys()) void save(id)
  })

  return {
    edit(id: string, patch: Patch): void {
      const before = waiting.get(id)
      clearTimeout(before?.timer)
      const timer = setTimeout(() => void save(id), REST_MS)
      waiting.set(id, { patch: { ...before?.patch, ...patch }, timer })
    },
    getUnsaved: (id: string): Patch | undefined => waiting.get(id)?.patch,
    save,
    forget(id: string): void {
      clearTimeout(waiting.get(id)?.timer)
      waiting.delete(id)
    },
  }
}
