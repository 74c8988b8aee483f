import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { joinPath } from '../../dialogs/local-paths.ts'

/** The best ones first. */
const KEY_NAMES = ['id_ed25519', 'id_rsa', 'id_ecdsa', 'id_dsa', 'identity']

export interface PublicKey {
  text: string
  /** Of the private key that belongs to it. */
  privateKeyPath: string
}

export async function findKeyFolder(): Promise<string> {
  return joinPath(await ipcClient.invoke('AppInfo.getHomeDir'), '.ssh')
}

/** That of the private key, or else the first of the usual ones. */
export async function findPublicKey(chosen: string): Promise<PublicKey | undefined> {
  const folder = await findKeyFolder()
  for (const privateKeyPath of chosen ? [chosen] : KEY_NAMES.map((name) => joinPath(folder, name))) {
    const read = await ipcClient.invoke('FsService.readText', { path: `${privateKeyPath}.pub` })
    const text = read.error === undefined && read.content.trim()
    if (text) return { text, privateKeyPath }
  }
  return undefined
}
