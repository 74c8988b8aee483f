import type { SystemDescription } from '#shared/services/command-operations.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { sessionCommands } from '../../../base/ipc/session-commands.ts'
import type { SessionPlace } from '../../../base/ipc/session-files.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'

/** Where the commands of an agent run. */
export interface AgentSystem extends Omit<SystemDescription, 'home'> {
  /** Not on the user's own machine. */
  isServer: boolean
  /** As the user has called it. */
  name?: string | undefined
}

/**
 * What each machine has said about itself, by connection. It is asked only once, since its answer would hold up every
 * message.
 */
const systems = new Map<string, Promise<AgentSystem | undefined>>()
const homes = new Map<string, string>()

/** What "~" stands for where the session works; known once a run there has begun. */
export const getHome = ({ sshConnectionId = '' }: SessionPlace): string | undefined =>
  homes.get(sshConnectionId)

/** A server that gives no answer is still described as another machine, and the next run asks it again. */
export function findSystem({ sshConnectionId = '' }: SessionPlace): Promise<AgentSystem | undefined> {
  const known = systems.get(sshConnectionId)
  if (known) return known
  const asked = askSystem(sshConnectionId)
  systems.set(sshConnectionId, asked)
  return asked
}

async function askSystem(sshConnectionId: string): Promise<AgentSystem | undefined> {
  try {
    const answer = await sessionCommands({ sshConnectionId }).describeSystem()
    if (answer.error === undefined) {
      const { home, ...system } = answer
      homes.set(sshConnectionId, home)
      return { ...system, ...nameServer(sshConnectionId) }
    }
    console.warn('[Agent] The system is not known:', answer.error)
  } catch (error) {
    console.warn('[Agent] The system is not known:', error)
  }
  systems.delete(sshConnectionId)
  return sshConnectionId
    ? { platform: 'unknown', shell: 'unknown', ...nameServer(sshConnectionId) }
    : undefined
}

function nameServer(sshConnectionId: string): Pick<AgentSystem, 'isServer' | 'name'> {
  if (!sshConnectionId) return { isServer: false }
  const server = useSshStore.getState().connections.find(({ id }) => id === sshConnectionId)
  return { isServer: true, name: server?.name }
}

/** A start step: asks this machine at once, so that its answer is there before the first message. */
export function followSystems(): () => void {
  void findSystem({})
  // A connection that was changed may lead to another machine.
  return ipcClient.on('SshService.configChanged', () => {
    for (const sshConnectionId of systems.keys()) if (sshConnectionId) systems.delete(sshConnectionId)
  })
}
