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
 * A window keeps its name when it is loaded again, so that the host takes it for the same one. The name lies in the tab's
 * storage only during the reload, since duplicating a tab copies that storage.
 */
export function takeWindowName(storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>): string {
  if (!name) {
    name = storage.getItem(NAME) ?? createNonce()
    storage.removeItem(NAME)
    addEventListener('pagehide', () => storage.setItem(NAME, name))
  }
  return name
}
