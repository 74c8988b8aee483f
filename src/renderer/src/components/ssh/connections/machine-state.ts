import type { SshSessionInfo } from '#shared/services/ssh.ts'
import type { Tone } from '../../ui/Badge.tsx'

export type MachineState = 'online' | 'connecting' | 'reachable' | 'unreachable' | 'offline'

export interface TestResult {
  isReachable: boolean
  at: number
}

/** How long a test says anything. */
export const TEST_MS = 15_000

export function stateOf(
  connectionId: string,
  sessions: SshSessionInfo[],
  test: TestResult | undefined,
): MachineState {
  const has = (status: SshSessionInfo['status']) =>
    sessions.some((session) => session.connectionId === connectionId && session.status === status)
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
