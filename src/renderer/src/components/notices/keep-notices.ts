import { isUnderWay, type NotifyItem, useNotifyStore } from '../../stores/notify-store.ts'

const KEY = 'zenthari-notices'

/** Whoever has more to say of these, or waits for an answer, does so again by itself. */
const isWhole = (item: NotifyItem) => !isUnderWay(item) && !item.actions

/** A start step: what nobody has closed yet is still there after a reload of the window. */
export function keepNotices(): () => void {
  const kept: NotifyItem[] = JSON.parse(sessionStorage.getItem(KEY) ?? '[]')
  sessionStorage.removeItem(KEY)
  for (const { title, body, ...options } of kept) useNotifyStore.getState().push(title, body, options)
  const store = (items: NotifyItem[]) => sessionStorage.setItem(KEY, JSON.stringify(items))
  const keep = () => {
    const items = useNotifyStore.getState().items.filter(isWhole)
    try {
      store(items)
    } catch {
      // There is no room for the texts that jobs have written. The host has them too, and they are told again.
      store(items.filter(({ opens }) => !opens))
    }
  }
  addEventListener('pagehide', keep)
  return () => removeEventListener('pagehide', keep)
}
