/**
 * What was typed about an entry is stored once the typing rests, since each time the host writes its list and asks the
 * protected storage. It is stored whatever is shown by then.
 */
interface Edits<Patch> {
  patch: Patch
  timer: ReturnType<typeof setTimeout>
}

const REST_MS = 500

/** `change` tells the user by itself when it cannot store something. */
export function createDelayedEdits<Patch extends object>(
  change: (id: string, patch: Patch) => Promise<void>,
) {
  const waiting = new Map<string, Edits<Patch>>()
  let lastSave = Promise.resolve()

  /** Answers when nothing of the entry waits any more: before it is used, say. */
  const save = (id: string): Promise<void> => {
    const edits = waiting.get(id)
    if (!edits) return lastSave
    clearTimeout(edits.timer)
    waiting.delete(id)
    // A later text must not overtake an earlier one.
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
