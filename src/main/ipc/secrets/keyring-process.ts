/**
 * Runs as a process of its own and speaks with the system's protected storage. A call there lasts until the
 * user has answered the system's question for the password: inside the host it would hold a thread for as
 * long, and keep the host from quitting.
 */
import { AsyncEntry } from '@napi-rs/keyring'
import type { KeyringAnswer, KeyringRequest } from './keyring.ts'

/** Windows takes 2,560 bytes for an entry, and access tokens are often longer. */
const PIECE_BYTES = 2400

process.on('message', async (request: KeyringRequest) => {
  process.send?.(await answer(request))
})
// Any gentler end would wait for the call.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))

async function answer(request: KeyringRequest): Promise<KeyringAnswer> {
  const { action, account } = request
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

async function read(account: string): Promise<string | null> {
  const bytes: number[] = []
  for (let index = 0; ; index++) {
    const piece = await openPiece(account, index).getSecret()
    if (!piece && index === 0) return null
    if (piece) bytes.push(...piece)
    if (piece?.length !== PIECE_BYTES) return Buffer.from(bytes).toString()
  }
}

async function write(account: string, value: Buffer): Promise<void> {
  const count = Math.max(1, Math.ceil(value.length / PIECE_BYTES))
  for (let index = 0; index < count; index++) {
    const start = index * PIECE_BYTES
    await openPiece(account, index).setSecret(value.subarray(start, start + PIECE_BYTES))
  }
  await removeFrom(account, count)
}

async function removeFrom(account: string, index: number): Promise<void> {
  while (await openPiece(account, index).deleteCredential()) index++
}

function openPiece(account: string, index: number): AsyncEntry {
  // Linux has a second storage, which forgets everything when the computer is switched off.
  const options = { linux: { store: 'secret-service' } } as const
  return new AsyncEntry('Zenthari', index ? `${account} (${index + 1})` : account, options)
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
