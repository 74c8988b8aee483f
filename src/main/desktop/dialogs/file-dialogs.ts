/** File dialogs: the page draws them, and the host waits for the user's answer no longer than there is a page. */
import { randomUUID } from 'node:crypto'
import type { FileDialogRequest } from '#shared/services/dialogs.ts'
import type { Channel } from '../../channel/channel.ts'
import { listFolder } from './list-folder.ts'

export type PickPath = (dialog: Omit<FileDialogRequest, 'id'>) => Promise<string | null>

export function createFileDialogs(channel: Channel): PickPath {
  const open = new Map<string, (path: string | null) => void>()

  channel.serve('DialogService', {
    answer: ({ id, path }) => open.get(id)?.(path),
    listFolder,
  })

  // A page that reloads has forgotten its dialogs; the one that follows is told that they are over.
  channel.onPageLeft(() => {
    for (const [id, answer] of open) {
      answer(null)
      channel.emit('DialogService.withdrawn', { id })
    }
  })

  return (dialog) => {
    if (!channel.hasPage()) return Promise.resolve(null)
    const id = randomUUID()
    return new Promise<string | null>((resolve) => {
      open.set(id, resolve)
      channel.emit('DialogService.requested', { id, ...dialog })
    }).finally(() => open.delete(id))
  }
}
