import type { SshConnection } from './services/ssh.ts'

export const addressOf = ({ username, host, port }: Pick<SshConnection, 'username' | 'host' | 'port'>) =>
  `${username}@${host.includes(':') ? `[${host}]` : host}:${port}`
