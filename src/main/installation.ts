/** Where the application lies and how it got there: by its set-up, or as a copy of its sources. */
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** Holds `src`, `resources` and `package.json`. */
export const APPLICATION = fileURLToPath(new URL('../..', import.meta.url))

/** The set-up puts a program beside the application that removes it again. */
export const isInstalled = (): boolean =>
  existsSync(fileURLToPath(new URL('../../../uninstall.exe', import.meta.url)))

export function readVersion(): string {
  const { version } = JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8'))
  if (typeof version !== 'string') throw new Error('package.json names no version.')
  return version
}
