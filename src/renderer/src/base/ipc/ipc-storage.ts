/**
 * Where the persisted stores keep themselves: `settings.json`, `config.json` for the providers, or `sub-agents.json`. The
 * file holds a store's envelope as an object, since the host reads single settings from it.
 */
import type { PersistStorage, StateStorage, StorageValue } from 'zustand/middleware'
import { shallow } from 'zustand/shallow'
import { createBackgroundWriter } from './background-writes.ts'
import { ipcClient } from './ipc-client.ts'
import { orThrow } from './or-failed.ts'

export const ipcStorage = createFileStorage('SettingsFile')
export const configStorage = createFileStorage('ConfigStore')
export const subAgentStorage = createFileStorage('SubAgentFile')

function createFileStorage(
  service: 'SettingsFile' | 'ConfigStore' | 'SubAgentFile',
): StateStorage<Promise<void>> {
  const latest = new Map<string, unknown>()
  const save = async (key: string) => {
    orThrow(await ipcClient.invoke(`${service}.set`, { key, value: latest.get(key) }))
  }
  const writer = createBackgroundWriter('settings', save)
  const write = (key: string, value: unknown) => {
    latest.set(key, value)
    const saved = save(key)
    writer.write(key, () => saved)
    return saved.catch((error) => console.error(`[Storage] ${key} was not saved:`, error))
  }

  return {
    async getItem(key) {
      const read = () => ipcClient.invoke(`${service}.get`, key)
      try {
        // Reads once more after a broken connection. If a store were taken for empty, its next change would overwrite what
        // the file holds.
        const value = await read().catch(read)
        if (value === undefined || value === null) return null
        return typeof value === 'string' ? value : JSON.stringify(value)
      } catch (error) {
        console.error(`[Storage] ${key} could not be read:`, error)
        return null
      }
    },
    setItem: (key, text) => write(key, parseOrKeep(text)),
    removeItem: (key) => write(key, undefined),
  }
}

const LONGEST_DELAY_MS = 500
const HISTORY_LIMIT = 2_000_000

/**
 * For stores that change many times a second while agents work: writes the file only when a field that is kept has changed,
 * and at most twice a second. What changes before the file is read is replaced by what the file holds.
 */
export function createCalmStorage<Kept extends object>(
  toFile: (kept: Kept) => Kept = (kept) => kept,
  storage = ipcStorage,
): PersistStorage<Kept> {
  /** What the file holds or will hold; undefined until it has been read. */
  let kept: StorageValue<Kept> | null | undefined
  let save: (() => void) | undefined

  const saveNow = () => {
    save?.()
    save = undefined
  }
  addEventListener('pagehide', saveNow)

  return {
    async getItem(key) {
      const text = await storage.getItem(key)
      kept = text === null ? null : (parseOrKeep(text) as StorageValue<Kept>)
      return kept
    },
    setItem(key, value) {
      if (kept === undefined || shallow(value.state, kept?.state)) return
      kept = value
      if (!save) setTimeout(saveNow, LONGEST_DELAY_MS)
      save = () => void storage.setItem(key, JSON.stringify({ ...value, state: toFile(value.state) }))
    },
    removeItem: (key) => storage.removeItem(key),
  }
}

/**
 * The latest entries of a history, as many as the file can take: it is written whole at every change of a
 * setting, and the records of long runs would fill it with many megabytes.
 */
export function fitIntoFile<Entry>(history: Entry[]): Entry[] {
  let length = 0
  const tooMuch = history.findLastIndex((entry) => {
    length += JSON.stringify(entry).length
    return length > HISTORY_LIMIT
  })
  return history.slice(tooMuch + 1)
}

function parseOrKeep(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
