import { statSync, watch } from 'node:fs'
import { dirname, join, resolve, sep } from 'node:path'

interface Listener {
  changed(): void
  failed(error: Error): void
}

type StartWatch = (path: string, listener: Listener) => { close(): void }

const watchAlone: StartWatch = (path, { changed, failed }) => watch(path, changed).on('error', failed)

/**
 * Windows lets nobody rename or move a folder while something below it is watched. So a folder is watched there with all
 * that lies in it, and whoever asks for something in there later hears of it from that watch.
 */
export function createTreeWatches(): StartWatch {
  /** The watches by their folder. Each listener is stored with the path of which it wants to hear. */
  const trees = new Map<string, { listeners: Map<Listener, string>; close(): void }>()
  /** Windows does not tell capitals from other letters. */
  const keyOf = (path: string) => resolve(path).toLowerCase()

  const watchTree = (root: string) => {
    const listeners = new Map<Listener, string>()
    const watcher = watch(root, { recursive: true }, (_event, name) => {
      // Windows gives no name when too much has changed at once, so every listener is told.
      const changed = name === null ? undefined : keyOf(join(root, name))
      for (const [listener, path] of listeners)
        if (!changed || path === changed || path === dirname(changed)) listener.changed()
    })
    watcher.on('error', (error) => {
      for (const listener of listeners.keys()) listener.failed(error)
    })
    return { listeners, close: () => watcher.close() }
  }

  return (path, listener) => {
    const key = keyOf(path)
    const root = [...trees.keys()].find((root) => key === root || key.startsWith(join(root, sep))) ?? key
    if (!trees.has(root) && !statSync(path).isDirectory()) return watchAlone(path, listener)
    const tree = trees.get(root) ?? watchTree(path)
    trees.set(root, tree)
    tree.listeners.set(listener, key)
    return {
      close() {
        tree.listeners.delete(listener)
        if (tree.listeners.size) return
        tree.close()
        trees.delete(root)
      },
    }
  }
}

export const startWatch = process.platform === 'win32' ? createTreeWatches() : watchAlone
