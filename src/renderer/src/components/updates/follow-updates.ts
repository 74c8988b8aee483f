/**
 * One notice accompanies a new version from its offer to the restart. Whoever asked for the download, here or in the
 * settings, sees how far it is and why it failed in the same place.
 */
import type { AvailableUpdate } from '#shared/services/updater.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { explainUpdateFailure } from './explain-update-failure.ts'
import { UPDATE_NOTICE as id, t } from './notice.ts'
import { followTyping, restartInto } from './restart.ts'

/** Whether the user of this page has asked for the download. */
let isAskedFor = false

/** A start step. */
export function followUpdates(): () => void {
  const undoings = [
    followTyping(),
    ipcClient.on('Updater.updateAvailable', offer),
    ipcClient.on('Updater.downloadProgress', ({ percent }) =>
      useNotifyStore.getState().push(t('downloading'), '', { id, progress: percent / 100 }),
    ),
    ipcClient.on('Updater.updateDownloaded', ({ version }) => {
      // Closing the notice stops no download, but then nobody expects a restart any more.
      const isClosed = useNotifyStore.getState().silenced.includes(id)
      void restartInto(version, isAskedFor && !isClosed)
    }),
    ipcClient.on('Updater.updateError', (failure) =>
      useNotifyStore.getState().push(t('failed'), explainUpdateFailure(failure), {
        id,
        type: 'error',
        persistent: true,
        actions: [{ label: texts.t('action.retry'), onClick: downloadUpdate, isPrimary: true }],
      }),
    ),
  ]
  ipcClient.send('Updater.tellAgain')
  return () => {
    for (const undo of undoings) undo()
  }
}

/** Starts the download, whose progress and end the notice tells. */
export function downloadUpdate(): void {
  isAskedFor = true
  // The notice is opened again if it was closed, or the progress would stay unseen.
  useNotifyStore.getState().push(t('downloading'), '', { id })
  void ipcClient.invoke('Updater.downloadUpdate')
}

function offer({ newVersion, releaseNotes, isInstallable }: AvailableUpdate): void {
  const title = t('available', { version: newVersion })
  const shared = { id, persistent: true }
  if (!isInstallable) {
    useNotifyStore.getState().push(title, releaseNotes, { ...shared, note: t('fromSources') })
    return
  }
  useNotifyStore.getState().push(title, releaseNotes || t('howToStart'), {
    ...shared,
    note: t('willRestart'),
    actions: [
      { label: t('updateNow'), onClick: downloadUpdate, isPrimary: true },
      { label: t('later'), onClick: () => undefined, isPrimary: false },
    ],
  })
}
