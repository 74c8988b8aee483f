/*
 * Turns calls to `NotifyService` into events for the page. A toast is emitted without asking
 * whether a page is there, while a session message is refused without one.
 */
import type { Toast } from '#shared/services/notify.ts'
import type { Channel } from '../channel/channel.ts'
import type { Host } from '../host.ts'

export function registerNotifyHandlers({ channel }: Host): void {
  channel.serve('NotifyService', {
    showNotification(toast) {
      showNotifyWindow(channel, toast)
      return { success: true }
    },
    postSessionMessage(notice) {
      if (!channel.hasPage()) return { success: false, error: 'No renderer window available' }
      channel.emit('NotifyService.sessionMessage', notice)
      return { success: true }
    },
  })
}

/** Shows a notice in the page's own list. */
export function showNotifyWindow(
  channel: Channel,
  {
    id,
    progress,
    title = 'Zenthari',
    body = '',
    isMarkdown,
    folder,
    type = 'info',
    duration = 4000,
    persistent = false,
  }: Partial<Toast>,
): void {
  // These defaults replace only undefined: an empty `title` or a `duration` of 0 is sent as given.
  const text = { title, body, isMarkdown, folder }
  channel.emit('NotifyService.toast', { id, progress, ...text, type, duration, persistent })
}
