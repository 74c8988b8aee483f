/** The notices at the lower right: what agents, jobs and updates have to say. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'

const TYPES = ['info', 'success', 'warning', 'error'] as const
export type NotifyType = (typeof TYPES)[number]

/** The type may come from a model, which can name anything. */
export const readNoticeType = (type: unknown): NotifyType => TYPES.find((known) => known === type) ?? 'info'

export interface NotifyItem {
  /** A notice that is pushed again under the same id takes the place of the first. */
  id: string
  title: string
  body?: string
  /** Whether `body` is Markdown, as models write it, or a text that stands as it is. */
  isMarkdown: boolean
  type: NotifyType
  /** The folder on this machine in which the files lie that `body` links to. */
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
  /** Where the whole text can be read. */
  opens?: NoticePlace
  actions?: NotifyAction[]
}

/**
 * Where the whole answer of a job's agent can be read. `text` is all of it, since it may be stored nowhere by now: the job
 * can be deleted, or the disk full. `sessionId` is the conversation that has it too, unless that is gone.
 */
export type NoticePlace = { sessionId?: string; text: string }

export interface NotifyAction {
  label: string
  onClick(): void
  /** What most users want. */
  isPrimary?: boolean
  /** Nothing waits for this action, so its notice can be closed together with the others. */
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
  /** The ids of notices whose progress the user no longer wants to see. The notice comes back when the work has ended. */
  silenced: string[]
  push(title: string, body?: string, options?: NotifyType | NotifyOptions, duration?: number): void
  /** Adds where the whole text can be read, now that it is known. Does nothing when the notice was closed. */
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
