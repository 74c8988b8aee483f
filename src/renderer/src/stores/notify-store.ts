/** The notices at the lower right: what agents, jobs and updates have to say. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'

const TYPES = ['info', 'success', 'warning', 'error'] as const
export type NotifyType = (typeof TYPES)[number]

/** A model may have chosen it. */
export const readNoticeType = (type: unknown): NotifyType => TYPES.find((known) => known === type) ?? 'info'

export interface NotifyItem {
  /** One that is pushed again under the same id takes the place of the first. */
  id: string
  title: string
  body?: string
  /** As models write it. Else it is a text that stands as it is. */
  isMarkdown: boolean
  type: NotifyType
  /** Of this machine, where the files lie that it links to. */
  folder?: string | undefined
  /** How long it stays, in milliseconds, unless it is persistent or has a progress. */
  duration: number
  /** When it was last changed, from which on the duration counts. */
  createdAt: number
  /** Stays until the user closes it. */
  persistent: boolean
  /** From 0 to 1; null while nobody can tell how far it is. */
  progress?: number | null
  /** Below the text, smaller: what happens next. */
  note?: string
  /** Where there is more of it. */
  opens?: NoticePlace
  actions?: NotifyAction[]
}

/**
 * All that the agent of a job has written, which may be stored nowhere by now: its job can be deleted, or the disk full.
 * The conversation has it too, unless that is gone.
 */
export type NoticePlace = { sessionId?: string; text: string }

export interface NotifyAction {
  label: string
  onClick(): void
  /** What most users want. */
  isPrimary?: boolean
  /** Nothing waits for it: its notice is closed with the others. */
  isOffer?: boolean
}

type NotifyOptions = Partial<
  Pick<
    NotifyItem,
    | 'id'
    | 'isMarkdown'
    | 'type'
    | 'folder'
    | 'duration'
    | 'persistent'
    | 'progress'
    | 'note'
    | 'opens'
    | 'actions'
  >
>

interface NotifyStore {
  /** Oldest first. */
  items: NotifyItem[]
  /** The ids of those whose progress the user no longer wants to see. How it ends still shows. */
  silenced: string[]
  push(title: string, body?: string, options?: NotifyType | NotifyOptions, duration?: number): void
  /** There is more of it by now. Nothing where it was closed. */
  link(id: string, opens: NoticePlace): void
  dismiss(id: string): void
}

const DEFAULT_DURATION_MS = 5000

export const useNotifyStore = create<NotifyStore>()((set) => ({
  items: [],
  silenced: [],
  push(title, body, options = {}, duration = DEFAULT_DURATION_MS) {
    const given = typeof options === 'string' ? { type: options } : options
    const item: NotifyItem = {
      id: given.id ?? nanoid(6),
      title,
      ...(body && { body }),
      isMarkdown: given.isMarkdown ?? false,
      type: given.type ?? 'info',
      ...(given.folder && { folder: given.folder }),
      duration: given.duration ?? duration,
      createdAt: Date.now(),
      persistent: given.persistent ?? false,
      ...(isUnderWay(given) && { progress: given.progress }),
      ...(given.note && { note: given.note }),
      ...(given.opens && { opens: given.opens }),
      ...(given.actions && { actions: given.actions }),
    }
    set(({ items, silenced }) => {
      if (isUnderWay(item) && silenced.includes(item.id)) return {}
      const index = items.findIndex(({ id }) => id === item.id)
      return {
        items: index < 0 ? [...items, item] : items.with(index, item),
        silenced: silenced.filter((id) => id !== item.id),
      }
    })
  },
  link: (id, opens) =>
    set(({ items }) => ({ items: items.map((item) => (item.id === id ? { ...item, opens } : item)) })),
  dismiss: (id) =>
    set(({ items, silenced }) => ({
      items: items.filter((item) => item.id !== id),
      silenced: items.some((item) => item.id === id && isUnderWay(item)) ? [...silenced, id] : silenced,
    })),
}))

export const isUnderWay = ({ progress }: Pick<NotifyOptions, 'progress'>) => progress !== undefined
