import { createNonce } from '#shared/channel/handshake.ts'

/**
 * The window opens on an address whose fragment holds the key of this start. It moves from there into the
 * tab's own storage, so that it survives a reload and no copied address carries it.
 */
const KEY = 'zenthari-key'
const NAME = 'zenthari-window'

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

let name = ''

/**
 * A window that is loaded again is the same one to the host. The name lies in the tab's storage only in between: whoever
 * duplicates a tab copies that as well.
 */
export function takeWindowName(storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>): string {
  if (!name) {
    name = storage.getItem(NAME) ?? createNonce()
    storage.removeItem(NAME)
    addEventListener('pagehide', () => storage.setItem(NAME, name))
  }
  return name
}
