/** Tells the user what could not be stored, for as long as that matters. */
import { toast } from 'sonner'
import { useUnsavedStore } from '../../base/ipc/background-writes.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { onSecretsRefused, retryRefusedSecrets } from '../../base/ipc/secrets/refusals.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

/** Stays as long as the database lacks something that is on the screen. */
export function tellUnsaved(): () => void {
  return useUnsavedStore.subscribe(({ unsaved }) => {
    const [first] = Object.values(unsaved)
    if (!first) toast.dismiss('unsaved')
    else {
      toast.warning(texts.t('storage.unsaved', { ns: 'notices' }), {
        id: 'unsaved',
        description: fileFailure(first),
        duration: Number.POSITIVE_INFINITY,
      })
    }
  })
}

/** Stays until it is closed: whoever misses something has to know where it is. */
export function tellDamagedFiles(): () => void {
  return ipcClient.on('DamagedFiles.setAside', ({ content, keptAs }) => {
    toast.warning(texts.t(`storage.damaged.${content}`, { ns: 'notices' }), {
      description: texts.t('storage.damaged.keptAs', { ns: 'notices', path: keptAs }),
      duration: Number.POSITIVE_INFINITY,
      action: { label: texts.t('action.close'), onClick: () => undefined },
    })
  })
}

export function tellSecretsInMemory(): () => void {
  return ipcClient.on('SecretStore.keptInMemory', () => {
    toast.info(texts.t('storage.secretsInMemory', { ns: 'notices' }), {
      description: texts.t('storage.secretsInMemoryDescription', { ns: 'notices' }),
      // It comes when a key is typed, and is soon behind what the check of that key says.
      duration: 15_000,
    })
  })
}

export function tellSecretsRefused(): () => void {
  return onSecretsRefused(() => {
    toast.error(texts.t('storage.secretsRefused', { ns: 'notices' }), {
      // One notice for all of them.
      id: 'secrets-refused',
      description: texts.t('storage.secretsRefusedDescription', { ns: 'notices' }),
      duration: 15_000,
      action: { label: texts.t('action.retry'), onClick: retryRefusedSecrets },
    })
  })
}
