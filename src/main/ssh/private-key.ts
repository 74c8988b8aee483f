/** The private key that the user has chosen, and what is wrong with a file that holds none. */
import { createPrivateKey } from 'node:crypto'
import { homedir } from 'node:os'
import ssh2 from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import { readBytes } from '../read-bytes.ts'
import type { SavedConnection } from './connection-list.ts'
import { ConnectionFailure, type Words } from './failure.ts'

/**
 * PuTTY's own form, which keys made on Windows often have. `ssh2` only reads its oldest kind, and no passphrase would open
 * the others.
 */
const UNKNOWN_FORM = /^PuTTY-User-Key-File-(?!2: ssh-(?:rsa|dss))/

export async function readPrivateKey({
  privateKeyPath,
  readSecrets,
}: Pick<SavedConnection, 'privateKeyPath' | 'readSecrets'>) {
  if (!privateKeyPath) {
    throw new ConnectionFailure('KEY_UNREADABLE', 'No private key is chosen.', { reason: 'noKeyChosen' })
  }
  const path = privateKeyPath.replace(/^~(?=[\\/])/, homedir())
  const content = await readBytes(path).catch((error) => {
    const reason = `Failed to read private key: ${errorMessage(error)}`
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    throw new ConnectionFailure(
      'KEY_UNREADABLE',
      reason,
      isMissing ? { reason: 'noKeyFile', path } : undefined,
      error,
    )
  })
  const text = content.toString('latin1')
  if (UNKNOWN_FORM.test(text)) {
    const reason = `${path} has a form that is not known here (PPK). Export it as an OpenSSH key, and choose that.`
    throw new ConnectionFailure('KEY_UNREADABLE', reason, { reason: 'unknownForm', path })
  }
  const isLocked = isEncrypted(text)
  const passphrase = isLocked ? (await readSecrets()).passphrase : ''
  const key = ssh2.utils.parseKey(toKnownForm(content, text, passphrase), passphrase || undefined)
  if (key instanceof Error) {
    if (isLocked) {
      const wanted = passphrase ? 'another passphrase' : 'a passphrase'
      const words: Words = { reason: passphrase ? 'otherPassphrase' : 'noPassphrase', path }
      throw new ConnectionFailure('KEY_LOCKED', `The private key ${path} needs ${wanted}.`, words, key)
    }
    const reason = `${path} is no private key that can be read: ${key.message}`
    throw new ConnectionFailure('KEY_UNREADABLE', reason, undefined, key)
  }
  if (!key.isPrivateKey()) {
    const reason = `${path} is a public key. Choose the private one that belongs to it.`
    throw new ConnectionFailure('KEY_UNREADABLE', reason, { reason: 'publicKey', path })
  }
  return key
}

/** Converts a key that OpenSSL has written: `ssh` reads it as it is, but `ssh2` only in the older form. */
function toKnownForm(content: Buffer, text: string, passphrase: string | undefined): Buffer | string {
  if (!/BEGIN (ENCRYPTED )?PRIVATE KEY/.test(text)) return content
  try {
    const key = createPrivateKey({ key: content, passphrase })
    const type = key.asymmetricKeyType === 'ec' ? 'sec1' : 'pkcs1'
    return key.export({ type, format: 'pem' })
  } catch {
    // `parseKey` then says what is wrong with the file.
    return content
  }
}

function isEncrypted(text: string): boolean {
  if (/ENCRYPTED|^Encryption: (?!none)/m.test(text)) return true
  const [, body] = text.match(/BEGIN OPENSSH PRIVATE KEY-+([^-]+)/) ?? []
  // A key of OpenSSH begins with a magic word and a length, which the name of the cipher follows.
  return !!body && Buffer.from(body, 'base64').toString('latin1', 19, 23) !== 'none'
}
