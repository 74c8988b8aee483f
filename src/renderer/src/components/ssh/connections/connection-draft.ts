/** A connection as the form holds it: all of it as text, until it is saved. */
import type { SshConnection, SshConnectionChange } from '#shared/services/ssh.ts'

export interface Draft {
  name: string
  host: string
  port: string
  username: string
  authType: SshConnection['authType']
  /** The saved password and passphrase never leave the host, so both fields begin empty. */
  password: string
  passphrase: string
  privateKeyPath: string
  /** Empty for a connection without a group. */
  groupId: string
  defaultDirectory: string
  startupCommand: string
  proxyJump: string
  keepAliveInterval: string
}

export interface DraftProps {
  draft: Draft
  onChange(edit: Partial<Draft>): void
}

const DEFAULT_PORT = 22
const DEFAULT_KEEP_ALIVE = 60
export const MOST_PORT = 65_535
export const MOST_KEEP_ALIVE = 3600

export const draftOf = (connection: SshConnection | null, group: string | null): Draft => ({
  name: connection?.name ?? '',
  host: connection?.host ?? '',
  port: String(connection?.port ?? DEFAULT_PORT),
  username: connection?.username ?? '',
  authType: connection?.authType ?? 'password',
  password: '',
  passphrase: '',
  privateKeyPath: connection?.privateKeyPath ?? '',
  groupId: (connection ? connection.groupId : group) ?? '',
  defaultDirectory: connection?.defaultDirectory ?? '',
  startupCommand: connection?.startupCommand ?? '',
  proxyJump: connection?.proxyJump ?? '',
  keepAliveInterval: String(connection?.keepAliveInterval ?? DEFAULT_KEEP_ALIVE),
})

export const isComplete = ({ host, username }: Draft) => host.trim() !== '' && username.trim() !== ''

/** Reads a number from a field: `usual` when it is empty or 0, undefined when it holds no number or one above `most`. */
export function readNumber(typed: string, usual: number, most: number): number | undefined {
  const number = Number(typed.trim()) || usual
  const isNumber = /^\s*\d*\s*$/.test(typed)
  return isNumber && number <= most ? number : undefined
}

export const readPort = ({ port }: Draft) => readNumber(port, DEFAULT_PORT, MOST_PORT)
export const readKeepAlive = ({ keepAliveInterval }: Draft) =>
  readNumber(keepAliveInterval, DEFAULT_KEEP_ALIVE, MOST_KEEP_ALIVE)

/**
 * Undefined as long as the port or the interval is not a possible number. A password or passphrase that was not typed stays
 * what it was.
 */
export function fieldsOf(draft: Draft) {
  const [port, keepAliveInterval] = [readPort(draft), readKeepAlive(draft)]
  if (port === undefined || keepAliveInterval === undefined) return undefined
  const { password, passphrase } = draft
  return {
    name: draft.name.trim() || draft.host.trim(),
    host: draft.host.trim(),
    username: draft.username.trim(),
    port,
    authType: draft.authType,
    privateKeyPath: draft.privateKeyPath || null,
    groupId: draft.groupId || null,
    defaultDirectory: draft.defaultDirectory.trim() || null,
    startupCommand: draft.startupCommand || null,
    proxyJump: draft.proxyJump.trim() || null,
    keepAliveInterval,
    ...(password && { password }),
    ...(passphrase && { passphrase }),
  } satisfies SshConnectionChange
}
