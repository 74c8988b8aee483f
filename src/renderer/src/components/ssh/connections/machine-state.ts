import type { SshConnection, SshSessionInfo } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import type { Tone } from '../../ui/Badge.tsx'

export type MachineState = 'online' | 'connecting' | 'reachable' | 'unreachable' | 'offline'

export interface TestResult {
  isReachable: boolean
  at: number
}

/** How long the result of a test is shown. */
export const TEST_MS = 15_000

/**
 * Whether a terminal runs on the machine to which its connection leads now. When a connection is changed, its open terminals
 * stay on the old machine.
 */
export const isThere = (session: SshSessionInfo, connection: SshConnection): boolean =>
  session.connectionId === connection.id &&
  (session.status !== 'connected' || session.address === addressOf(connection))

export function stateOf(
  connection: SshConnection,
  sessions: SshSessionInfo[],
  test: TestResult | undefined,
): MachineState {
  const has = (status: SshSessionInfo['status']) =>
    sessions.some((session) => session.status === status && isThere(session, connection))
  if (has('connected')) return 'online'
  if (has('connecting')) return 'connecting'
  if (!test || Date.now() - test.at >= TEST_MS) return 'offline'
  return test.isReachable ? 'reachable' : 'unreachable'
}

export const MACHINE_TONES: Record<MachineState, Tone | undefined> = {
  online: 'success',
  connecting: 'warning',
  reachable: 'success',
  unreachable: 'danger',
  offline: undefined,
}
