import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { joinPath } from '../../dialogs/local-paths.ts'

/** The usual names of private keys, the best kinds first. */
const KEY_NAMES = ['id_ed25519', 'id_rsa', 'id_ecdsa', 'id_dsa', 'identity']

export interface PublicKey {
  text: string
  /** Of the private key that belongs to it. */
  privateKeyPath: string
}

export async function findKeyFolder(): Promise<string> {
  return joinPath(await ipcClient.invoke('AppInfo.getHomeDir'), '.ssh')
}

/** The public key that belongs to the chosen private key. Without a choice, the first one that has a usual name. */
export async function findPublicKey(chosen: string): Promise<PublicKey | undefined> {
  const folder = await findKeyFolder()
  for (const privateKeyPath of chosen ? [chosen] : KEY_NAMES.map((name) => joinPath(folder, name))) {
    const read = await ipcClient.invoke('FsService.readText', { path: `${privateKeyPath}.pub` })
    const text = read.error === undefined && read.content.trim()
    if (text) return { text, privateKeyPath }
  }
  return undefined
}
