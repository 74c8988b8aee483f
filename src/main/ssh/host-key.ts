/** Whether a server is the one that it was before. It gets nothing until its key has shown that. */
import type { ServerHostKeyAlgorithm } from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import type { ChangedHostKey } from '#shared/services/ssh.ts'
import { ConnectionFailure } from './failure.ts'
import {
  findKnownKeys,
  fingerprintOf,
  type HostAddress,
  isRevoked,
  rememberKey,
  typeOfKey,
} from './known-hosts.ts'

export type ChangedKey = Omit<ChangedHostKey, 'connectionId'> & { blob: Buffer }

export async function prepareKeyCheck(address: HostAddress, onChangedKey: (key: ChangedKey) => void) {
  const { host, port } = address
  const known = await findKnownKeys(address)

  const findProblem = async (key: Buffer): Promise<ConnectionFailure | undefined> => {
    if (await isRevoked(address, key)) {
      const reason = `${host} has shown a key that your known_hosts file revokes, so nothing was sent to it.`
      return new ConnectionFailure('UNREACHABLE', reason)
    }
    if (known.some((one) => one.equals(key))) return undefined
    const before = known.find((one) => typeOfKey(one) === typeOfKey(key)) ?? known[0]
    if (!before) {
      await rememberKey(address, key)
      return undefined
    }
    onChangedKey({ host, port, before: fingerprintOf(before), now: fingerprintOf(key), blob: key })
    const reason = `${host} has shown another key than before, so nothing was sent to it. Only the user can trust the new key.`
    return new ConnectionFailure('HOST_KEY_CHANGED', reason)
  }

  return {
    /** The key types to ask the server for, the preferred ones first. */
    types: orderKeyTypes(known.map(typeOfKey)),
    /** Answers why the server is not trusted. */
    check: (key: Buffer) =>
      findProblem(key).catch(
        (error) =>
          new ConnectionFailure('UNREACHABLE', `The key of ${host} cannot be kept: ${errorMessage(error)}`),
      ),
  }
}

const KEY_TYPES: ServerHostKeyAlgorithm[] = [
  'ssh-ed25519',
  'ecdsa-sha2-nistp256',
  'ecdsa-sha2-nistp384',
  'ecdsa-sha2-nistp521',
  'rsa-sha2-512',
  'rsa-sha2-256',
  'ssh-rsa',
]

/** Puts known types first: a server has keys of several types, and only one of a known type can be compared. */
function orderKeyTypes(known: string[]): ServerHostKeyAlgorithm[] {
  const isKnown = (type: string) => known.includes(type.startsWith('rsa-') ? 'ssh-rsa' : type)
  return KEY_TYPES.toSorted((one, other) => Number(isKnown(other)) - Number(isKnown(one)))
}
