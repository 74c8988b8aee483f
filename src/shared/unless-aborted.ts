/**
 * For a wait that cannot be cancelled, or that others share: undefined as soon as the signal aborts. What was there
 * already may still come when that happens in the same moment, so whoever begins something with it asks the signal again.
 */
export async function unlessAborted<Value>(
  value: Promise<Value>,
  signal: AbortSignal,
): Promise<Value | undefined> {
  const aborted = Promise.withResolvers<undefined>()
  const stopWaiting = () => aborted.resolve(undefined)
  signal.addEventListener('abort', stopWaiting)
  if (signal.aborted) stopWaiting()
  try {
    // In this order: what is there already must not begin anything after a stop.
    return await Promise.race([aborted.promise, value])
  } finally {
    signal.removeEventListener('abort', stopWaiting)
  }
}
