/**
 * The window opens on an address whose fragment holds the key of this start. It moves from there into the
 * tab's own storage, so that it survives a reload and no copied address carries it.
 */
const KEY = 'zenthari-key'

export function channelAddress(
  page: Pick<Location, 'hash' | 'host' | 'pathname'>,
  storage: Pick<Storage, 'getItem' | 'setItem'>,
  after: number | null,
): string {
  const key = new URLSearchParams(page.hash.slice(1)).get('key')
  if (key) {
    storage.setItem(KEY, key)
    globalThis.history?.replaceState(null, '', page.pathname)
  }
  const query = new URLSearchParams({ key: key ?? storage.getItem(KEY) ?? '' })
  if (after !== null) query.set('after', String(after))
  return `ws://${page.host}/?${query}`
}
