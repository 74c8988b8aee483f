/** `settings.json` and its like, with one entry for each store of the page. */
import { join } from 'node:path'
import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { type JsonFile, openJsonFile } from '../json-file.ts'

type Values = Record<string, unknown>
type ValuesFile = JsonFile<Values> & { path: string }

export function registerSettingsHandlers(host: Host): void {
  const settings = openValues(host, 'settings')
  const subAgents = takeOut('Zenthari-agent', settings, openValues(host, 'sub-agents'))
  host.channel.serve('SettingsFile', serveValues(settings, '[Settings]'))
  host.channel.serve('SubAgentFile', serveValues(subAgents, '[SubAgents]'))
}

export function registerConfigHandlers(host: Host): void {
  host.channel.serve('ConfigStore', serveValues(openValues(host, 'config'), '[ConfigStore]'))
}

function openValues(host: Host, name: string): ValuesFile {
  const path = join(getDataDir(), `${name}.json`)
  return { path, ...openJsonFile<Values>(host, path, { empty: {}, parse: asValues }) }
}

/**
 * Moves an entry from the settings to a file of its own. Earlier versions kept it in the settings, and wrote all of it anew
 * at each change there. Where both files have it, an earlier version has worked since, and the entry of the settings is the
 * newer one.
 */
function takeOut(key: string, settings: ValuesFile, file: ValuesFile): ValuesFile {
  return {
    ...file,
    async read() {
      const { [key]: kept } = await settings.read()
      if (kept !== undefined) {
        await file.change((values) => ({ ...values, [key]: kept }))
        await settings.change(({ [key]: _moved, ...others }) => others)
      }
      return file.read()
    },
  }
}

function serveValues(file: ValuesFile, logTag: string): Served<'SettingsFile'> {
  /** Keys that could not be read. The page goes on with defaults for them, which must not replace what the file holds. */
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
          if (unreadKeys.has(key))
            throw new Error(`${file.path} could not be read, so it is not overwritten.`)
          return { ...values, [key]: value }
        })
        return { success: true }
      } catch (error) {
        console.error(logTag, 'Write error:', error)
        return { success: false, error: errorMessage(error), code: Object(error).code }
      }
    },
  }
}

function asValues(value: unknown): Values | undefined {
  return typeof value === 'object' && value && !Array.isArray(value) ? (value as Values) : undefined
}
