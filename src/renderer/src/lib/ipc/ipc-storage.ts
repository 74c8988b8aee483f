/**
 * Where the persisted stores keep themselves: `settings.json`, or `config.json` for the providers. The file
 * holds a store's envelope as an object, since the host reads single settings from it.
 */
import type { StateStorage } from 'zustand/middleware'
import { ipcClient } from './ipc-client.ts'

export const ipcStorage = createFileStorage('SettingsFile')
export const configStorage = createFileStorage('ConfigStore')

function createFileStorage(service: 'SettingsFile' | 'ConfigStore'): StateStorage<Promise<void>> {
  const write = (key: string, value: unknown) =>
    ipcClient.invoke(`${service}.set`, { key, value }).then(
      (answer) => {
        if (!answer.success) console.error(`[Storage] ${key} was not saved:`, answer.error)
      },
      (error) => console.error(`[Storage] ${key} was not saved:`, error),
    )

  return {
    async getItem(key) {
      try {
        const value = await ipcClient.invoke(`${service}.get`, key)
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

function parseOrKeep(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
