/** A window that has just opened shows its conversations before it has read everything else from the disk. */
interface PersistedStore {
  persist: { hasHydrated(): boolean; onFinishHydration(listener: () => void): () => void }
}

/** Runs it once the store holds what was kept of it: at once, but at the start. */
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
