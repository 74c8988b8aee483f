import { RELOAD_WISH } from '#shared/services/main-window.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { hasRuns } from '../../lib/agent/runs.ts'
import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'
import type { Work } from '../updates/work-under-way.ts'

/** With everything else the host goes on, or the page has it again when it comes back. */
const ENDS: Work[] = ['agent', 'job', 'terminal', 'skill']

/** A start step. In its own window the application asks; anywhere else the browser does, when agents are at work. */
export function askBeforeReload(): () => void {
  let isAsking = false
  const ask = async (wish: Event) => {
    wish.preventDefault()
    if (isAsking) return
    isAsking = true
    const { findWork } = await import('../updates/work-under-way.ts')
    const work = findWork().filter((kind) => ENDS.includes(kind))
    const t = (name: 'title' | 'description' | 'reload', values = {}) =>
      texts.t(`reload.${name}`, { ns: 'updates', ...values })
    const names = work.map((kind) => texts.t(`work.${kind}`, { ns: 'updates' }))
    const isWanted =
      !work.length ||
      (await confirm({
        variant: 'destructive',
        title: t('title'),
        description: t('description', { work: new Intl.ListFormat(texts.language).format(names) }),
        confirmLabel: t('reload'),
      }))
    isAsking = false
    if (isWanted) location.reload()
  }
  // Without the host nothing goes on: it has ended, or works for another window.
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
