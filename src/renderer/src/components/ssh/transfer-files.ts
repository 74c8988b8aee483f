/** Downloads and archives take a while and have no list of their own: a notice stays as long as they go on. */
import { toast } from 'sonner'
import type { Failed } from '#shared/answers.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { asFailed } from '../../base/ipc/or-failed.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

/**
 * Asks for a local place first and starts the transfer only once there is one. The remote path is
 * renamed on the way in, because the dialog's answer has a `path` as well.
 */
export async function downloadFile(
  connectionId: string,
  { path: remotePath, name }: { path: string; name: string },
): Promise<void> {
  const { path: localPath } = await ipcClient.invoke('FsService.selectSaveFile', { defaultPath: name })
  // A dialog closed without a choice yields no path, so the download ends here without a notice.
  if (!localPath) return
  const t = texts.getFixedT(null, 'ssh', 'fileExplorer')
  await tellWhile(t('downloading', { name }), async (signal) => {
    const request = { connectionId, remotePath, localPath }
    const answer = await ipcClient.invoke('SshService.downloadFile', request, signal)
    // A failed answer goes on as it is, and `tellWhile` puts it into words. The local path is
    // shown under the success notice.
    return answer.error === undefined ? { done: t('downloaded'), detail: localPath } : answer
  })
}

/** Answers whether there is an archive now. */
export async function zipFolder(connectionId: string, path: string): Promise<boolean> {
  const t = texts.getFixedT(null, 'ssh', 'fileExplorer')
  return tellWhile(t('zipping'), async (signal) => {
    const answer = await ipcClient.invoke('SshService.zipDir', { connectionId, path }, signal)
    return answer.error === undefined ? { done: answer.outputPath } : answer
  })
}

/**
 * Keeps one notice for the whole run of `work` and resolves to whether it succeeded. The button in
 * the notice aborts the signal, which `work` has to hand on to its request.
 */
async function tellWhile(
  title: string,
  work: (signal: AbortSignal) => Promise<Failed | { done: string; detail?: string; error?: undefined }>,
): Promise<boolean> {
  const stop = new AbortController()
  const cancel = { label: texts.t('action.cancel'), onClick: () => stop.abort() }
  const id = toast.loading(title, { action: cancel })
  // A rejection becomes a failed answer, so that the notice below is replaced in this case too.
  const answer = await work(stop.signal).catch(asFailed)
  // The same id turns the loading notice into the final one, and the undefined action takes its
  // cancel button away.
  const rest = { id, action: undefined }
  // Success is asked for first: work that finished in spite of a late cancel is still told as
  // done. A failure after a cancel just closes the notice.
  if (answer.error === undefined) toast.success(answer.done, { ...rest, description: answer.detail })
  else if (stop.signal.aborted) toast.dismiss(id)
  else toast.error(title, { ...rest, description: fileFailure(answer) })
  return answer.error === undefined
}
