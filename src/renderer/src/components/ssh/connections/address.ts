/*
 * Writes a connection as user@host:port, with brackets around hosts containing colons:
 * ann@[::1]:22.
 */
import type { SshConnection } from '#shared/services/ssh.ts'

export const addressOf = ({ username, host, port }: SshConnection) =>
  `${username}@${host.includes(':') ? `[${host}]` : host}:${port}`
