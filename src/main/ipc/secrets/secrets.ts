/**
 * Keys, tokens and passwords of every part of the application, in the system's protected storage. Where the
 * system has none they last until the application quits; they are never written to a file or a log.
 */
import type { SecretName } from '#shared/services/secrets.ts'
import type { Host } from '../../host.ts'
import { askKeyring, type KeyringRequest } from './keyring.ts'

/** The name of a secret that nobody stores: asking for it shows whether the storage answers. */
const ANY = { owner: 'any', field: 'any' }

const inMemory = new Map<string, string>()
/** Tells the user that secrets are kept in memory only. Gone after its first call, so that he hears it once. */
let tellUser: (() => void) | undefined
let lastChange: Promise<unknown> | undefined

export function registerSecretHandlers({ channel, whenStopping }: Host): void {
  tellUser = () => channel.emit('SecretStore.keptInMemory', {})
  // A key that is entered right before quitting is still stored.
  whenStopping('database', async () => void (await lastChange))
  channel.serve('SecretStore', {
    get: readSecret,
    set: ({ value, ...name }) => writeSecret(name, value),
    delete: deleteSecret,
    isLasting: async () => (await ask({ action: 'get', account: accountOf(ANY) })) !== undefined,
  })
}

/** Answers null when there is no such secret, and throws when that cannot be found out. */
export async function readSecret(name: SecretName): Promise<string | null> {
  const account = accountOf(name)
  const stored = await ask({ action: 'get', account })
  return inMemory.get(account) ?? stored ?? null
}

/** Answers false when the value lasts only until the application quits. */
export async function writeSecret(name: SecretName, value: string): Promise<boolean> {
  const account = accountOf(name)
  const isStored = (await ask({ action: 'set', account, value })) !== undefined
  if (isStored) {
    inMemory.delete(account)
  } else {
    inMemory.set(account, value)
    tellUser?.()
    tellUser = undefined
  }
  return isStored
}

export async function deleteSecret(name: SecretName): Promise<void> {
  const account = accountOf(name)
  await ask({ action: 'delete', account })
  inMemory.delete(account)
}

/** Answers undefined where the system has no protected storage. */
async function ask(request: KeyringRequest): Promise<string | null | undefined> {
  const asked = askKeyring(request)
  if (request.action !== 'get') lastChange = asked
  const answer = await asked
  if (answer.error === undefined) return answer.value
  if (answer.isMissing) return undefined
  throw new Error(`The system's protected storage did not open: unlock it and try again. (${answer.error})`)
}

/** The owner may have a slash in its name, and `a/b` with `c` is not `a` with `b/c`. */
function accountOf({ owner, field }: SecretName): string {
  return [owner, field].map((part) => part.replace(/[%/]/g, encodeURIComponent)).join('/')
}
