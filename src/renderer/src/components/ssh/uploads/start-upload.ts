/*
 * Lets the user pick a file or a folder, starts its upload through the store and tells how it
 * ends. Both ways in lead to the same function, which asks before it replaces something and then
 * calls itself once more with that permission. When the store has accepted an upload, a
 * subscription follows its task until the stage is an end. The task id also serves as the id of
 * the notice, so each later notice takes the place of the one before.
 */
import { nanoid } from 'nanoid'
import { toast } from 'sonner'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { withValue } from '../../../locales/combine.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { nameOf } from '../../dialogs/local-paths.ts'
import { confirm } from '../../ui/confirm.ts'
import { isUnderWay } from './UploadRow.tsx'

export async function uploadFile(connectionId: string, remoteDir: string): Promise<void> {
  // Without filters, since any file may be uploaded and not only documents.
  const { path } = await ipcClient.invoke('FsService.selectFile', { filters: [] })
  // Nothing is sent when the dialog was closed without a choice. The last argument is the key of
  // the warning shown if the name is taken.
  if (path) await upload({ connectionId, remoteDir, localPath: path }, 'replaceFile')
}

export async function uploadFolder(connectionId: string, remoteDir: string): Promise<void> {
  const { path } = await ipcClient.invoke('FsService.selectFolder')
  if (path) await upload({ connectionId, remoteDir, localPath: path }, 'replaceFolder')
}

interface Upload {
  connectionId: string
  remoteDir: string
  localPath: string
  /**
   * Absent on the first attempt and true after the user has agreed to replace.
   */
  replaces?: boolean
}

/** What is there already is replaced only when the user says so. */
async function upload(request: Upload, warning: 'replaceFile' | 'replaceFolder'): Promise<void> {
  const t = texts.getFixedT(null, 'ssh', 'uploads')
  // Each attempt gets its own id, also the second one after the question, so the two are separate
  // tasks in the store.
  const taskId = `ssh-upload-${nanoid()}`
  const answer = await useSshStore.getState().startUpload({ taskId, ...request })
  if (answer.error === undefined) return tellUpload(taskId, nameOf(request.localPath))
  // The question is asked once at most: if the target is still reported as existing although
  // replacing was allowed, that is told as a failure.
  if (answer.code !== 'EEXIST' || request.replaces) {
    toast.error(t('failed'), { description: fileFailure(answer) })
    return
  }
  const isSure = await confirm({
    title: t('replaceTitle', { name: nameOf(request.localPath) }),
    description: t(warning),
    confirmLabel: t('replace'),
    variant: 'destructive',
  })
  if (isSure) await upload({ ...request, replaces: true }, warning)
}

/** Shows an upload as a notice while the page with the list of uploads is closed. A failure gets a notice on every page. */
function tellUpload(id: string, name: string): void {
  const t = texts.getFixedT(null, 'ssh', 'uploads')
  // Read anew at each use, because the page may be opened or closed while the upload runs.
  const isListed = () => useUIStore.getState().sshPageOpen
  const cancel = {
    label: texts.t('action.cancel'),
    onClick: () => void useSshStore.getState().cancelUpload(id),
  }
  if (!isListed()) toast.loading(t('stage.upload'), { id, description: name, action: cancel })
  // Declared ahead of `look`, which calls it, and filled in once the subscription exists.
  let stop: (() => void) | undefined
  // Runs on each change of the store, whichever task it concerns, and waits until its own task has
  // ended. It then unsubscribes before it shows anything, so that later changes do not bring the
  // notice back. A cancelled upload, or one that finished while the page is open, just loses its
  // notice.
  const look = ({ uploadTasks: { [id]: task } }: ReturnType<typeof useSshStore.getState>) => {
    if (!task || isUnderWay(task)) return
    stop?.()
    const { message = '', code, words } = task
    if (task.stage === 'error') {
      const description = fileFailure({ error: message, code, words })
      toast.error(withValue(t('failed'), name), { id, description, action: undefined })
    } else if (task.stage === 'done' && !isListed())
      toast.success(t('stage.done'), { id, description: name, action: undefined })
    else toast.dismiss(id)
  }
  stop = useSshStore.subscribe(look)
  // A small file may have arrived already.
  look(useSshStore.getState())
}
