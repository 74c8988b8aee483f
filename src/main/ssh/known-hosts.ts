/**
 * The keys by which servers are recognised. Those in the files of the user's own `ssh` count as well, but these files are
 * never changed. Keys that are learned or trusted here go into a file of the same form, which holds over the others.
 */
import { createHash, createHmac } from 'node:crypto'
import { devNull, homedir } from 'node:os'
import { join } from 'node:path'
import { getDataDir, ONLY_FOR_THE_USER } from '../data-directory.ts'
import { readUtf8 } from '../read-bytes.ts'
import { realPath } from '../real-path.ts'
import { replaceFile } from '../replace-file.ts'
import { unlessMissing } from '../unless-missing.ts'

export interface HostAddress {
  host: string
  port: number
}

/** As the server sends it. */
type Key = Buffer

const ownFile = () => join(getDataDir(), 'known_hosts')
const FILES_OF_SSH = [join(homedir(), '.ssh', 'known_hosts'), '/etc/ssh/ssh_known_hosts']

export async function findKnownKeys(address: HostAddress): Promise<Key[]> {
  const own = findKeys(await readLines(ownFile()), address)
  if (own.length) return own
  const lists = await Promise.all(FILES_OF_SSH.map(readLines))
  return lists.flatMap((lines) => findKeys(lines, address))
}

/** Whether the user's `ssh` has the key revoked, as for one that somebody else may have by now. */
export async function isRevoked(address: HostAddress, key: Key): Promise<boolean> {
  const lists = await Promise.all(FILES_OF_SSH.map(readLines))
  return lists.flat().some((line) => {
    const [mark, names = '', _type, revoked] = line.trim().split(/\s+/)
    return mark === '@revoked' && isNamed(names, nameOf(address)) && revoked === key.toString('base64')
  })
}

let lastChange: Promise<unknown> = Promise.resolve()

/** Replaces all keys that were known for this address. With `isOneOfSeveral`, the key joins them. */
export function rememberKey(address: HostAddress, key: Key, isOneOfSeveral = false): Promise<void> {
  const change = async () => {
    const name = nameOf(address)
    const keys = [...(isOneOfSeveral ? await findKnownKeys(address) : []), key]
    const others = (await readLines(ownFile())).filter((line) => line && line.split(' ')[0] !== name)
    const known = keys.map((one) => `${name} ${typeOfKey(one)} ${one.toString('base64')}`)
    const lines = [...others, ...known, '']
    await replaceFile(ownFile(), Buffer.from(lines.join('\n')), ONLY_FOR_THE_USER)
  }
  const changed = lastChange.then(change)
  lastChange = changed.catch(() => undefined)
  return changed
}

/** As `ssh` shows it. */
export const fingerprintOf = (key: Key) =>
  `SHA256:${createHash('sha256').update(key).digest('base64').replace(/=+$/, '')}`

/** Such as "ssh-ed25519". Each key begins with the length of its type and the type itself. */
export const typeOfKey = (key: Key) => key.toString('latin1', 4, 4 + key.readUInt32BE(0))

async function readLines(path: string): Promise<string[]> {
  // Some people link their `known_hosts` to the null device, so that `ssh` remembers no server.
  if ((await realPath(path)) === devNull) return []
  const text = await readUtf8(path).catch(unlessMissing)
  return (text ?? '').split(/\r?\n/)
}

function findKeys(lines: string[], address: HostAddress): Key[] {
  const name = nameOf(address)
  return lines.flatMap((line) => {
    const [names = '', type, key] = line.trim().split(/\s+/)
    // A "#" begins a remark, and an "@" a revoked key or that of a certificate authority.
    if (!type || !key || /^[#@]/.test(names) || !isNamed(names, name)) return []
    return Buffer.from(key, 'base64')
  })
}

const nameOf = ({ host, port }: HostAddress) => {
  const name = host.toLowerCase()
  return port === 22 ? name : `[${name}]:${port}`
}

function isNamed(names: string, name: string): boolean {
  const [, salt = '', hash] = names.match(/^\|1\|([^|]+)\|(.+)$/) ?? []
  if (hash) return createHmac('sha1', Buffer.from(salt, 'base64')).update(name).digest('base64') === hash
  const patterns = names.split(',')
  const matches = (pattern: string) => asExpression(pattern).test(name)
  return (
    patterns.some((pattern) => !pattern.startsWith('!') && matches(pattern)) &&
    !patterns.some((pattern) => pattern.startsWith('!') && matches(pattern.slice(1)))
  )
}

const asExpression = (pattern: string) => {
  const escaped = pattern.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  return new RegExp(`^${escaped.replaceAll('\\*', '.*').replaceAll('\\?', '.')}$`, 'i')
}
