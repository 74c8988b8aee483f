/** `settings.json` and `config.json`, with one entry for each store of the page. */
import { join } from 'node:path'
import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { openJsonFile } from '../json-file.ts'

type Values = Record<string, unknown>

export function registerSettingsHandlers(host: Host): void {
  host.channel.serve('SettingsFile', openKeyValueFile(host, 'settings', '[Settings]'))
}

export function registerConfigHandlers(host: Host): void {
  host.channel.serve('ConfigStore', openKeyValueFile(host, 'config', '[ConfigStore]'))
}

function openKeyValueFile(host: Host, name: string, logTag: string): Served<'SettingsFile'> {
  const path = join(getDataDir(), `${name}.json`)
  const file = openJsonFile<Values>(host, path, { empty: {}, parse: asValues })
  /** Whoever got nothing for these goes on with defaults, which must not replace what the file holds. */
  const unreadKeys = new Set<string>()

  return {
    async get(key = '') {
      try {
        const values = await file.read()
        unreadKeys.delete(key)
        if (!key) return values
        return Object.hasOwn(values, key) ? values[key] : undefined
      } catch (error) {
        console.error(logTag, 'Read error:', error)
        unreadKeys.add(key)
        return key ? undefined : {}
      }
    },

    async set({ key, value }) {
      try {
        await file.change((values) => {
          if (unreadKeys.has(key)) throw new Error(`${path} could not be read, so it is not overwritten.`)
          return { ...values, [key]: value }
        })
        return { success: true }
      } catch (error) {
        console.error(logTag, 'Write error:', error)
        return { success: false, error: errorMessage(error) }
      }
    },
  }
}

function asValues(value: unknown): Values | undefined {
  return typeof value === 'object' && value && !Array.isArray(value) ? (value as Values) : undefined
}
