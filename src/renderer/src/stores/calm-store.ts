/**
 * A store that tells its components of changes within `drawCalmly` once, with the next frame. A run changes the stores a
 * dozen times in each of its rounds, and its next request must not wait until each of them is drawn. All other changes are
 * drawn at once.
 */
import { type UseBoundStore, useStore } from 'zustand'
import { createStore, type StateCreator, type StoreApi, type StoreMutatorIdentifier } from 'zustand/vanilla'

let isCalm = false

/** Whether the present change is made within `drawCalmly`, so that what follows from it can wait a moment. */
export const isCalmChange = () => isCalm

/** Makes a change that components are told of with the next frame, and everybody else at once. */
export function drawCalmly(change: () => void): void {
  const before = isCalm
  isCalm = true
  try {
    change()
  } finally {
    isCalm = before
  }
}

export function createCalmStore<State, Mutators extends [StoreMutatorIdentifier, unknown][] = []>(
  initializer: StateCreator<State, [], Mutators>,
) {
  const api = createStore(initializer)
  const drawn = { ...api, subscribe: tellCalmly(api) }
  const read = (select: (state: State) => unknown) => useStore(drawn, select)
  return Object.assign(read, api) as UseBoundStore<typeof api>
}

function tellCalmly({ subscribe }: Pick<StoreApi<unknown>, 'subscribe'>) {
  const components = new Set<() => void>()
  let frame: number | undefined
  const tell = () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
    for (const draw of [...components]) draw()
  }
  subscribe(() => {
    if (!components.size) return
    if (isCalm) frame ??= requestAnimationFrame(tell)
    else tell()
  })
  return (draw: () => void) => {
    components.add(draw)
    return () => components.delete(draw)
  }
}
