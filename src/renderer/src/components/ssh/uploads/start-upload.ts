import { toast } from 'sonner'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { texts } from '../../../locales/texts.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { nameOf } from '../../dialogs/local-paths.ts'
import { confirm } from '../../ui/confirm.ts'
import { explainFailure } from '../explain-failure.ts'

export async function uploadFile(connectionId: string, remoteDir: string): Promise<void> {
  // Not only documents: whatever lies there.
  const { path } = await ipcClient.invoke('FsService.selectFile', { filters: [] })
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
  replaces?: boolean
}

/** What is there already is replaced only when the user says so. */
async function upload(request: Upload, warning: 'replaceFile' | 'replaceFolder'): Promise<void> {
  const t = texts.getFixedT(null, 'ssh', 'uploads')
  const answer = await useSshStore.getState().startUpload(request)
  if (answer.error === undefined) return
  if (answer.code !== 'EEXIST' || request.replaces) {
    toast.error(t('failed'), { description: explainFailure(answer) })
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
