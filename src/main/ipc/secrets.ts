/**
 * Keys, tokens and passwords of every part of the host, in the system's protected storage. Where the system
 * has none they last until the application quits; never in a file.
 */
import type { AsyncEntry } from '@napi-rs/keyring'
import type { SecretName } from '#shared/services/secrets.ts'
import type { Host } from '../host.ts'

const inMemory = new Map<string, string>()

export function registerSecretHandlers({ channel }: Host): void {
  channel.serve('SecretStore', {
    get: readSecret,
    set: ({ value, ...name }) => writeSecret(name, value),
    delete: deleteSecret,
  })
}

/** "No entry" is null; a storage that cannot be read throws. */
export async function readSecret(name: SecretName): Promise<string | null> {
  const entry = await openEntry(name)
  return entry ? entry.getPassword() : (inMemory.get(entryName(name)) ?? null)
}

export async function writeSecret(name: SecretName, value: string): Promise<void> {
  const entry = await openEntry(name)
  if (entry) await entry.setPassword(value)
  else inMemory.set(entryName(name), value)
}

export async function deleteSecret(name: SecretName): Promise<void> {
  const entry = await openEntry(name)
  if (entry) await entry.deleteCredential()
  else inMemory.delete(entryName(name))
}

async function openEntry(name: SecretName): Promise<AsyncEntry | undefined> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  try {
    return new AsyncEntry('Zenthari', entryName(name), { linux: { store: 'secret-service' } })
  } catch {
    return undefined
  }
}

function entryName({ owner, field }: SecretName): string {
  return `${owner}/${field}`
}
