/** Tells the user what could not be stored, for as long as that matters. */
import { toast } from 'sonner'
import { useUnsavedStore } from '../../base/ipc/background-writes.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { onSecretsRefused, retryRefusedSecrets } from '../../base/ipc/secrets/refusals.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

/** Tells the user what is on the screen but not in the database. The notice stays until all of it is stored. */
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

/**
 * Tells the user of damaged files that were set aside. The notice stays until it is closed, since users who miss something
 * have to know where it is.
 */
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
      // The notice appears while a key is typed, and soon lies behind the one with the result of the key's check.
      duration: 15_000,
    })
  })
}

export function tellSecretsRefused(): () => void {
  return onSecretsRefused(() => {
    toast.error(texts.t('storage.secretsRefused', { ns: 'notices' }), {
      // A fixed id, so that several refused secrets bring only one notice.
      id: 'secrets-refused',
      description: texts.t('storage.secretsRefusedDescription', { ns: 'notices' }),
      duration: 15_000,
      action: { label: texts.t('action.retry'), onClick: retryRefusedSecrets },
    })
  })
}
