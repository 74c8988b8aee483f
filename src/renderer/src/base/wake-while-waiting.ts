/**
 * Passes the items on, with `undefined` in between whenever no item has come within the time that `howLong` answers. While
 * that is undefined, it only waits for the next item.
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
    // `return` is not awaited, since it may only answer after an item that is still due.
    void iterator.return?.()
  }
}

/** Whether `next` has come within `time`. Fails when `next` does. */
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
