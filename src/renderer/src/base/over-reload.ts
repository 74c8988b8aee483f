/**
 * For what is in memory alone, and yet still there after a reload of the window. Answers what there was before, and has
 * `getNow` asked when the page goes.
 */
export function keepOverReload<Value>(key: string, getNow: () => Value): Value | undefined {
  globalThis.addEventListener?.('pagehide', () =>
    sessionStorage.setItem(key, JSON.stringify(getNow() ?? null)),
  )
  return JSON.parse(globalThis.sessionStorage?.getItem(key) ?? 'null') ?? undefined
}
