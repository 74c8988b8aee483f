/**
 * Waits for something that cannot be cancelled, or for which others wait too: answers undefined as soon as the signal
 * aborts. A value that arrives in the same moment may still come, so look at the signal again before you begin something
 * with it.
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
    // `aborted` stands first, so that after a stop it wins over a value that is there already.
    return await Promise.race([aborted.promise, value])
  } finally {
    signal.removeEventListener('abort', stopWaiting)
  }
}
