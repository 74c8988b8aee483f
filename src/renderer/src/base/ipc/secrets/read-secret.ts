import type { SecretName } from '#shared/services/secrets.ts'
import { ipcClient } from '../ipc-client.ts'

/**
 * Reads a secret that no persisted store holds. The value that an earlier version left elsewhere moves into
 * the protected storage, unless that has a newer one, or keeps nothing beyond this run.
 */
export async function readSecret(
  name: SecretName,
  earlier: { read(): string | null | Promise<string | null>; remove(): unknown },
): Promise<string | null> {
  const stored = await ipcClient.invoke('SecretStore.get', name)
  const left = await earlier.read()
  if (!left) return stored
  const isKept =
    (stored !== null && stored !== left) ||
    (await ipcClient.invoke('SecretStore.set', { ...name, value: left }))
  if (isKept) await earlier.remove()
  return stored ?? left
}
