/**
 * `settings.json` and `config.json`, with one entry for each store of the page. Every operation reads the
 * file afresh, since a user may edit it meanwhile.
 */
import { readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { replaceFile } from '../replace-file.ts'

type Values = Record<string, unknown>

const ONLY_FOR_THE_USER = 0o600

export function registerSettingsHandlers(host: Host): void {
  host.channel.serve('SettingsFile', openKeyValueFile(host, 'settings', '[Settings]'))
}

export function registerConfigHandlers(host: Host): void {
  host.channel.serve('ConfigStore', openKeyValueFile(host, 'config', '[ConfigStore]'))
}

function openKeyValueFile({ whenStopping }: Host, name: string, logTag: string): Served<'SettingsFile'> {
  const path = join(getDataDir(), `${name}.json`)
  /** Whoever got nothing for these goes on with defaults, which must not replace what the file holds. */
  const unreadKeys = new Set<string>()
  /** Each operation starts from what the one before it has written. */
  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <Answer>(operation: () => Answer | Promise<Answer>): Promise<Answer> => {
    const answer = last.then(operation)
    last = answer
    return answer
  }
  whenStopping('database', async () => {
    await last
  })

  return {
    get: (key = '') =>
      inTurn(() => {
        try {
          const values = parse(readText(path)) ?? {}
          unreadKeys.delete(key)
          if (!key) return values
          return Object.hasOwn(values, key) ? values[key] : undefined
        } catch (error) {
          console.error(logTag, 'Read error:', error)
          unreadKeys.add(key)
          return key ? undefined : {}
        }
      }),

    set: ({ key, value }) =>
      inTurn(async () => {
        try {
          if (unreadKeys.has(key)) throw new Error(`${path} could not be read, so it is not overwritten.`)
          const before = readText(path)
          const values = parse(before)
          if (before && !values) setAside(path, logTag)
          const after = JSON.stringify({ ...values, [key]: value }, null, 2)
          // The stores save after every change, most of which concern nothing that they keep.
          if (after !== before) await replaceFile(path, Buffer.from(after), ONLY_FOR_THE_USER)
          return { success: true }
        } catch (error) {
          console.error(logTag, 'Write error:', error)
          return { success: false, error: errorMessage(error) }
        }
      }),
  }
}

/** A file that is not there is an empty one; one that cannot be read is a failure. */
function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return ''
    throw error
  }
}

function parse(text: string): Values | undefined {
  try {
    // Some editors put a byte order mark in front.
    const values: unknown = JSON.parse(text.replace(/^\uFEFF/, ''))
    return typeof values === 'object' && values && !Array.isArray(values) ? (values as Values) : undefined
  } catch {
    return undefined
  }
}

/** Its user may still mend what an editor or a crash has spoilt. */
function setAside(path: string, logTag: string): void {
  const time = new Date().toISOString().replaceAll(':', '-')
  const kept = path.replace(/\.json$/, `.damaged-${time}.json`)
  renameSync(path, kept)
  console.error(logTag, `${path} holds no settings that can be read; it is kept as ${kept}`)
}
