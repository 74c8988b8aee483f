/** The notices at the lower right: what agents, jobs and updates have to say. In memory only. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'

export type NotifyType = 'info' | 'success' | 'warning' | 'error'

export interface NotifyItem {
  id: string
  title: string
  body?: string
  type: NotifyType
  /** How long it stays, in milliseconds, unless it is persistent. */
  duration: number
  createdAt: number
  /** Stays until the user closes it. */
  persistent: boolean
  actions?: NotifyAction[]
}

export interface NotifyAction {
  label: string
  onClick(): void
}

type NotifyOptions = Partial<Pick<NotifyItem, 'type' | 'duration' | 'persistent' | 'actions'>>

interface NotifyStore {
  /** Oldest first. */
  items: NotifyItem[]
  push(title: string, body?: string, options?: NotifyType | NotifyOptions, duration?: number): void
  dismiss(id: string): void
}

const DEFAULT_DURATION_MS = 5000

export const useNotifyStore = create<NotifyStore>()((set) => ({
  items: [],
  push(title, body, options = {}, duration = DEFAULT_DURATION_MS) {
    const given = typeof options === 'string' ? { type: options } : options
    const item: NotifyItem = {
      id: nanoid(6),
      title,
      ...(body && { body }),
      type: given.type ?? 'info',
      duration: given.duration ?? duration,
      createdAt: Date.now(),
      persistent: given.persistent ?? false,
      ...(given.actions && { actions: given.actions }),
    }
    set(({ items }) => ({ items: [...items, item] }))
  },
  dismiss: (id) => set(({ items }) => ({ items: items.filter((item) => item.id !== id) })),
}))
