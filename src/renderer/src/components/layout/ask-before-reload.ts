import { RELOAD_WISH } from '#shared/services/main-window.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { hasRuns } from '../../lib/agent/runs.ts'
import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'
import { nameEnding } from '../updates/ends-with-page.ts'

/** A start step. In its own window the application asks; anywhere else the browser does, when agents are at work. */
export function askBeforeReload(): () => void {
  let isAsking = false
  const ask = async (wish: Event) => {
    wish.preventDefault()
    if (isAsking) return
    isAsking = true
    const work = nameEnding()
    const t = (name: 'title' | 'description' | 'reload', values = {}) =>
      texts.t(`reload.${name}`, { ns: 'updates', ...values })
    const isWanted =
      !work ||
      (await confirm({
        variant: 'destructive',
        title: t('title'),
        description: t('description', { work }),
        confirmLabel: t('reload'),
      }))
    isAsking = false
    if (isWanted) location.reload()
  }
  // Without the host no agent can go on, so there is nothing to ask about once it has ended or works for another window.
  let hasHost = true
  const stopWatching = ipcClient.onStatus((status) => {
    hasHost = status === 'open'
  })
  const object = (event: BeforeUnloadEvent) => {
    if (hasHost && hasRuns()) event.preventDefault()
  }
  addEventListener(RELOAD_WISH, ask)
  addEventListener('beforeunload', object)
  return () => {
    stopWatching()
    removeEventListener(RELOAD_WISH, ask)
    removeEventListener('beforeunload', object)
  }
}
