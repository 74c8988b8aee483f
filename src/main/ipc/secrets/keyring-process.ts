/**
 * Runs as a process of its own and speaks with the system's protected storage. A call there lasts until the
 * user has answered the system's question for the password: inside the host it would hold a thread for as
 * long, and keep the host from quitting.
 */
import type { KeyringAnswer, KeyringRequest } from './keyring.ts'

/** Windows takes 2,560 bytes for an entry, and access tokens are often longer. */
const PIECE_BYTES = 2400

interface Entry {
  getSecret(): Promise<number[] | Buffer | null>
  setSecret(secret: Buffer): Promise<void>
  deleteCredential(): Promise<boolean>
}

let openEntry: (account: string) => Entry

process.on('message', async (request: KeyringRequest) => {
  process.send?.(await answer(request))
})
// The host does not need this process any more. Any gentler end would wait for a call that still lasts.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))

async function answer(request: KeyringRequest): Promise<KeyringAnswer> {
  const { action, account } = request
  try {
    openEntry = await loadStorage()
  } catch (error) {
    // A storage that does not load is missing: there is nothing that the user could unlock.
    return { error: String(error), isMissing: true }
  }
  try {
    if (action === 'get') return { value: await read(account) }
    if (action === 'set') await write(account, Buffer.from(request.value))
    else await removeFrom(account, 0)
    return { value: null }
  } catch (error) {
    const { code, message } = error as Error & { code?: string }
    return { error: message, isMissing: isMissing(code, message) }
  }
}

async function loadStorage(): Promise<typeof openEntry> {
  if (process.platform === 'win32') return (await import('./windows-entry.ts')).openWindowsEntry
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Linux has a second storage, which forgets everything when the computer is switched off.
  return (account) => new AsyncEntry('Zenthari', account, { linux: { store: 'secret-service' } })
}

async function read(account: string): Promise<string | null> {
  const bytes: number[] = []
  for (let index = 0; ; index++) {
    const piece = await openPiece(account, index).getSecret()
    if (!piece && index === 0) return null
    if (piece) bytes.push(...piece)
    // A full piece may lack up to three bytes, since a letter of four that did not fit begins the next one.
    if (!piece || piece.length < PIECE_BYTES - 3) return Buffer.from(bytes).toString()
  }
}

async function write(account: string, value: Buffer): Promise<void> {
  let count = 0
  let start = 0
  do {
    let end = start + PIECE_BYTES
    // Windows' entries hold texts, in which no letter may be cut.
    while (isWithinLetter(value[end])) end--
    await openPiece(account, count++).setSecret(value.subarray(start, end))
    start = end
  } while (start < value.length)
  await removeFrom(account, count)
}

/** In UTF-8, these bytes follow the first one of a letter. */
const isWithinLetter = (byte = 0) => byte >> 6 === 0b10

async function removeFrom(account: string, index: number): Promise<void> {
  while (await openPiece(account, index).deleteCredential()) index++
}

function openPiece(account: string, index: number): Entry {
  return openEntry(index ? `${account} (${index + 1})` : account)
}

/**
 * Whether the system has no protected storage at all. The codes do not tell: a service that is not there
 * shares its code with one that hangs, and one without a keyring shares it with one that is locked.
 */
function isMissing(code: string | undefined, message: string): boolean {
  if (process.platform !== 'linux') return false
  if (code === 'PlatformFailure') return !message.includes('not receive a reply')
  return code === 'NoStorageAccess' && message.includes('no result found')
}
