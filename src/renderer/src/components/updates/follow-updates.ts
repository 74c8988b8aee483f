/**
 * One notice accompanies a new version from its offer to the restart. Whoever asked for the download, here or in the
 * settings, sees how far it is and why it failed in the same place.
 */
import type { AvailableUpdate } from '#shared/services/updater.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import type { enUpdates } from '../../locales/en/updates.ts'
import { texts } from '../../locales/texts.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { explainUpdateFailure } from './explain-update-failure.ts'

const ID = 'update'
/** An agent that has just ended may begin with the next message that waits for it. */
const LOOK_AGAIN_MS = 2000

let waiting: ReturnType<typeof setInterval> | undefined

/** A start step. */
export function followUpdates(): () => void {
  const undoings = [
    ipcClient.on('Updater.updateAvailable', offer),
    ipcClient.on('Updater.downloadProgress', ({ percent }) =>
      useNotifyStore.getState().push(t('downloading'), '', { id: ID, progress: percent / 100 }),
    ),
    ipcClient.on('Updater.updateDownloaded', async ({ version }) => {
      // Whoever asks for it once more is asked once more, and may have changed their mind.
      clearInterval(waiting)
      if (await isWorkUnderWay()) askWhen(version)
      else void install()
    }),
    ipcClient.on('Updater.updateError', (failure) =>
      useNotifyStore.getState().push(t('failed'), explainUpdateFailure(failure), {
        id: ID,
        type: 'error',
        persistent: true,
        actions: [{ label: texts.t('action.retry'), onClick: downloadUpdate, isPrimary: true }],
      }),
    ),
  ]
  return () => {
    clearInterval(waiting)
    for (const undo of undoings) undo()
  }
}

/** How it goes and ends is told by the notice. */
export function downloadUpdate(): void {
  // Else the progress of one whose notice was closed would stay unseen.
  useNotifyStore.getState().push(t('downloading'), '', { id: ID })
  void ipcClient.invoke('Updater.downloadUpdate')
}

type Text = Exclude<keyof typeof enUpdates, 'exit' | 'box' | 'reason'>

const t = (key: Text, values?: { version: string }) => texts.t(key, { ns: 'updates', ...values })

function offer({ newVersion, releaseNotes, isInstallable }: AvailableUpdate): void {
  const title = t('available', { version: newVersion })
  const shared = { id: ID, persistent: true }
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

function askWhen(version: string): void {
  useNotifyStore.getState().push(t('ready', { version }), t('stillWorking'), {
    id: ID,
    persistent: true,
    actions: [
      { label: t('whenDone'), onClick: installWhenDone, isPrimary: true },
      { label: t('restartNow'), onClick: () => void install(), isPrimary: false },
    ],
  })
}

function installWhenDone(): void {
  clearInterval(waiting)
  let wasResting = false
  waiting = setInterval(async () => {
    const isResting = !(await isWorkUnderWay())
    if (isResting && wasResting) void install()
    wasResting = isResting
  }, LOOK_AGAIN_MS)
}

/** Whoever never updates need not load what looks into every corner of the window. */
const isWorkUnderWay = async () => (await import('./work-under-way.ts')).isWorkUnderWay()

async function install(): Promise<void> {
  clearInterval(waiting)
  useNotifyStore.getState().push(t('restarting'), '', { id: ID, progress: null })
  await ipcClient.invoke('Updater.installUpdate')
}
