import { useEffect } from 'react'
import { loadServers, useSshStore } from '../../stores/ssh-store.ts'

/** The name of a saved connection, to stand before each of its folders. Undefined for this machine, or once it is gone. */
export function useMachineName(sshConnectionId: string | undefined): string | undefined {
  useEffect(() => {
    if (sshConnectionId) void loadServers()
  }, [sshConnectionId])
  return useSshStore(({ connections }) => connections.find(({ id }) => id === sshConnectionId)?.name)
}
