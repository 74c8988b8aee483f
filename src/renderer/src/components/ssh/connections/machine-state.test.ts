/*
 * Checks how stateOf treats sessions whose address differs from the connection's present one. A
 * connected session counts only at the present address, while a connecting one counts wherever it
 * was before.
 */
import { expect, test } from 'vitest'
import type { SshConnection, SshSessionInfo } from '#shared/services/ssh.ts'
import { stateOf } from './machine-state.ts'

const connection = { id: 'box', username: 'ann', host: 'new.example', port: 22 } as SshConnection

test.each([
  ['a terminal there', { status: 'connected', address: 'ann@new.example:22' }, 'online'],
  [
    'one of the machine to which the connection led before',
    { status: 'connected', address: 'ann@old:22' },
    'offline',
  ],
  [
    'one that was lost there and is on its way to the new one',
    { status: 'connecting', address: 'ann@old:22' },
    'connecting',
  ],
] as const)('%s', (_name, session, state) => {
  // The connection id matches in every case, so only status and address decide.
  const sessions: SshSessionInfo[] = [{ sessionId: 'one', connectionId: 'box', ...session }]
  expect(stateOf(connection, sessions, undefined)).toBe(state)
})
