/**
 * The window opens on an address whose fragment holds the key of this start. It moves from there into the
 * tab's own storage, so that it survives a reload and no copied address carries it.
 */
const KEY = 'zenthari-key'

export function takeWindowKey(
  page: Pick<Location, 'hash' | 'pathname'>,
  storage: Pick<Storage, 'getItem' | 'setItem'>,
): string {
  const key = new URLSearchParams(page.hash.slice(1)).get('key')
  if (key) {
    storage.setItem(KEY, key)
    globalThis.history?.replaceState(null, '', page.pathname)
  }
  return key ?? storage.getItem(KEY) ?? ''
}
