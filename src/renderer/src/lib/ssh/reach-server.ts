/** A message to an agent on a server that cannot be reached would cost its answer, and be told there in vain. */
import { toast } from 'sonner'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { connectionFailure } from '../../locales/connection-failure.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import type { RunStep } from '../agent/run-steps.ts'

/** A line that is there answers sooner. */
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
    // The folder is made where it is missing, as a new one may be.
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
    // One that has been deleted has no name any more.
    const subject = reason ? connection?.name : path
    const description = [subject, reason || fileFailure(answer)].filter(Boolean).join(': ')
    toast.error(title, { ...notice, description })
    return false
  },
}
