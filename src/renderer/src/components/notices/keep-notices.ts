import { isUnderWay, type NotifyItem, useNotifyStore } from '../../stores/notify-store.ts'

const KEY = 'zenthari-notices'

/** Progress and notices with buttons are not kept, since whatever showed them shows them again by itself. */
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
      // The storage is full: notices with the long texts of jobs are left out. The host has these texts, and announces them
      // again.
      store(items.filter(({ opens }) => !opens))
    }
  }
  addEventListener('pagehide', keep)
  return () => removeEventListener('pagehide', keep)
}
