/** For a wait that cannot be cancelled, and that others may share: undefined as soon as the signal aborts. */
export async function unlessAborted<Value>(
  value: Promise<Value>,
  signal: AbortSignal,
): Promise<Value | undefined> {
  const aborted = Promise.withResolvers<undefined>()
  const stopWaiting = () => aborted.resolve(undefined)
  signal.addEventListener('abort', stopWaiting)
  try {
    return signal.aborted ? undefined : await Promise.race([value, aborted.promise])
  } finally {
    signal.removeEventListener('abort', stopWaiting)
  }
}
