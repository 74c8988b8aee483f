/**
 * Keeps a value that is only in memory over a reload of the window. Answers the value from before the reload, and asks
 * `getNow` for the next one when the page goes.
 */
export function keepOverReload<Value>(key: string, getNow: () => Value): Value | undefined {
  globalThis.addEventListener?.('pagehide', () =>
    sessionStorage.setItem(key, JSON.stringify(getNow() ?? null)),
  )
  return JSON.parse(globalThis.sessionStorage?.getItem(key) ?? 'null') ?? undefined
}
