/**
 * Refuses a message while its server cannot be reached: the model's answer would be paid for, and could do nothing there.
 */
import { toast } from 'sonner'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { connectionFailure } from '../../locales/connection-failure.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import type { RunStep } from '../agent/run-steps.ts'

/** A notice is shown after this time. A connection that is already open answers sooner. */
const TOLD_AFTER_MS = 1000

export const reachServer: RunStep = {
  async check({ id, mode, sshConnectionId, workingFolder = '' }) {
    if (!sshConnectionId || mode === 'chat') return true
    const connection = useSshStore.getState().connections.find(({ id }) => id === sshConnectionId)
    const machine = connection?.name ?? sshConnectionId
    const notice = { id: `server ${id}` }
    const stop = new AbortController()
    let isTold = false
    const timer = setTimeout(() => {
      isTold = true
      const action = { label: texts.t('action.cancel'), onClick: () => stop.abort() }
      toast.loading(texts.t('waiting.server', { ns: 'chat', machine }), { ...notice, action })
    }, TOLD_AFTER_MS)
    const path = workingFolder.trim()
    // `makeDir` also creates a working folder that does not exist yet.
    const verb = path ? 'makeDir' : 'realPath'
    const answer = await orFailed(() =>
      sessionFiles({ sshConnectionId })(verb, { path: path || '~' }, stop.signal),
    )
    clearTimeout(timer)
    if (isTold) toast.dismiss(notice.id)
    if (stop.signal.aborted) return false
    if (answer.error === undefined) return true
    const reason = connectionFailure(answer)
    const title = texts.t(reason ? 'server.unavailable' : 'server.noFolder', { ns: 'notices' })
    // A connection that was deleted has no name any more.
    const subject = reason ? connection?.name : path
    const description = [subject, reason || fileFailure(answer)].filter(Boolean).join(': ')
    toast.error(title, { ...notice, description })
    return false
  },
}
