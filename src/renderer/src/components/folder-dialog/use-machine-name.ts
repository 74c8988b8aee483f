import { useEffect } from 'react'
import { loadServers, useSshStore } from '../../stores/ssh-store.ts'

/** Of a saved connection, to stand before each of its folders. Undefined for this machine, and for one that is gone. */
export function useMachineName(sshConnectionId: string | undefined): string | undefined {
  useEffect(() => {
    if (sshConnectionId) void loadServers()
  }, [sshConnectionId])
  return useSshStore(({ connections }) => connections.find(({ id }) => id === sshConnectionId)?.name)
}
