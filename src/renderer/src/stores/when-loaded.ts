/**
 * Waits until a store has been read from the disk: a window that has just opened shows its conversations before everything
 * else is there.
 */
interface PersistedStore {
  persist: { hasHydrated(): boolean; onFinishHydration(listener: () => void): () => void }
}

/** Calls `run` once the store's saved state is loaded: at once, except at the start. */
export function whenLoaded({ persist }: PersistedStore, run: () => void): void {
  if (persist.hasHydrated()) {
    run()
    return
  }
  const stop = persist.onFinishHydration(() => {
    stop()
    run()
  })
}

export const untilLoaded = (store: PersistedStore) =>
  new Promise<void>((resolve) => whenLoaded(store, resolve))
