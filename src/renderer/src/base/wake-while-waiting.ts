/**
 * The same items, and in between `undefined`, once no item has come within the time that `howLong` allows. Without one it
 * waits for the next item only.
 */
export async function* wakeWhileWaiting<Item>(
  items: AsyncIterable<Item>,
  howLong: () => number | undefined,
): AsyncGenerator<Item | undefined, void> {
  const iterator = items[Symbol.asyncIterator]()
  try {
    while (true) {
      const next = iterator.next()
      for (let time = howLong(); time !== undefined; time = howLong()) {
        if (await comesWithin(next, time)) break
        yield undefined
      }
      const { done, value } = await next
      if (done) return
      yield value
    }
  } finally {
    // Not awaited: an item that is still due would hold it up.
    void iterator.return?.()
  }
}

/** Whether it is there by then. It fails as the wait for it does. */
export async function comesWithin(next: Promise<unknown>, time: number): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<false>((resolve) => {
    timer = setTimeout(() => resolve(false), time)
  })
  try {
    return await Promise.race([next.then(() => true), late])
  } finally {
    clearTimeout(timer)
  }
}
