import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { readOutsideAddress } from './outside-address.ts'

/** In the user's browser, after their click. An address that must not open is only text. */
export function openOutside(target: string): void {
  const address = readOutsideAddress(target)
  if (!address) return
  ipcClient.invoke('ShellService.openUrl', address).catch((error) => {
    console.error('[Link] The address could not be opened:', error)
  })
}
