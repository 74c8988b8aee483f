/**
 * Names of skills and of their files. What comes from elsewhere may have been made for the rules of another system, where
 * "x:y", "con" or "a\..\b" mean something else than one file.
 */
import { posix } from 'node:path'

const RESERVED = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i
// biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them for what they are
const SPECIAL = /[\\/:*?"<>|\u0000-\u001f\u007f]/

/** One file or folder on every system. */
export const isPlainName = (name: string): boolean =>
  name !== '' && name.length <= 200 && !SPECIAL.test(name) && !/[. ]$|^ /.test(name) && !RESERVED.test(name)

/** One folder on this system, whatever its user has called it. */
export const isFolderName = (name: unknown): name is string =>
  typeof name === 'string' &&
  (process.platform === 'win32'
    ? isPlainName(name)
    : !['', '.', '..'].includes(name) && !/[/\\\0]/.test(name))

/** A path within a skill, with "/" between its names. */
export const isInnerPath = (path: unknown): path is string =>
  typeof path === 'string' && path.split('/').every(isPlainName)

export function endingOf(path: string): string {
  return posix.extname(posix.basename(path)).toLowerCase() || 'unknown'
}
