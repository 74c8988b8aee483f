/** `settings.json` and `config.json`: two files of the same make, one for the settings, one for the providers. */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'

export function registerSettingsHandlers({ channel }: Host): void {
  channel.serve('SettingsFile', serveFile('settings.json', '[Settings]'))
}

export function registerConfigHandlers({ channel }: Host): void {
  channel.serve('ConfigStore', serveFile('config.json', '[ConfigStore]'))
}

function serveFile(name: string, logTag: string) {
  const path = join(getDataDir(), name)
  return {
    get(key?: string): unknown {
      const values = read(path)
      return key ? values[key] : values
    },
    set({ key, value }: { key: string; value: unknown }) {
      try {
        write(path, { ...read(path), [key]: value })
        return { success: true as const }
      } catch (error) {
        console.error(logTag, 'Write error:', error)
        return { success: false as const, error: String(error) }
      }
    },
  }
}

function read(path: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return {}
  }
}

function write(path: string, values: Record<string, unknown>): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(`${path}.new`, JSON.stringify(values, null, 2), { mode: 0o600 })
  renameSync(`${path}.new`, path)
}
