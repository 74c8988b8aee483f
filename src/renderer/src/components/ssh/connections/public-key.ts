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

/** The user's own key: with a private key beside it, or the first of the usual ones. */
export async function findPublicKey(chosen: string): Promise<PublicKey | undefined> {
  const folder = await findKeyFolder()
  const usual = KEY_NAMES.map((name) => joinPath(folder, name))
  for (const privateKeyPath of chosen ? [chosen, ...usual] : usual) {
    const read = await ipcClient.invoke('FsService.readText', { path: `${privateKeyPath}.pub` })
    const text = read.error === undefined && read.content.trim()
    if (text) return { text, privateKeyPath }
  }
  return undefined
}
