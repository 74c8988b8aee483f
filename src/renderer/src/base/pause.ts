/** After so long, work on the page pauses, so that the window can draw and take a key. */
const SLICE_MS = 10

export const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Lets the window draw, before and after a step that cannot be cut into slices. */
export const nextTask = () => sleep(0)

/** For long work on the page: it waits a moment whenever a slice of the time has gone by. */
export function createPause(): () => Promise<void> {
  let began = performance.now()
  return async () => {
    if (performance.now() - began < SLICE_MS) return
    await nextTask()
    began = performance.now()
  }
}
