/**
 * The real path of a file that was dropped on the window or chosen in it. A page is never told that path, but
 * the host can ask the browser for it, given the file itself.
 */
import { nanoid } from 'nanoid'
import { OFFERED_FILES } from '#shared/services/main-window.ts'
import { ipcClient } from './ipc-client.ts'

const offered = new Map<string, File>()
Object.assign(globalThis, { [OFFERED_FILES]: offered })

/** Null for a file that has no path, and in a page that was opened in an ordinary browser. */
export async function getFilePath(file: File): Promise<string | null> {
  const offer = nanoid()
  offered.set(offer, file)
  try {
    return await ipcClient.invoke('MainWindow.getFilePath', { offer })
  } finally {
    offered.delete(offer)
  }
}
