/**
 * How the tools read the paths that models give them. All of this is text: what links make of a path, only the
 * host can tell.
 */
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { getHome } from '../agent/prompt/agent-system.ts'
import type { ToolContext } from './tool-types.ts'

type Place = Pick<ToolContext, 'workingFolder' | 'sshConnectionId'>

/** A path, or "." for the host's own folder when the session has none. */
export function resolveToolPath(input: unknown, place: Place): string {
  const path = typeof input === 'string' ? input.trim() : ''
  const folder = place.workingFolder?.trim()
  if (!path || path === '.') return folder || '.'
  if (beginsAtHome(path)) {
    const home = getHome(place)
    return home ? joinFsPath(home, path.slice(1)) : path
  }
  return folder && !isAbsolutePath(path) ? joinFsPath(folder, path) : path
}

/** True for a resolved path only where the home folder is not known: to the host, "~" would be a name like any other. */
export const beginsAtHome = (path: string): boolean => /^~([\\/]|$)/.test(path)

const isAbsolutePath = (path: string): boolean => /^([\\/]|[A-Za-z]:[\\/])/.test(path)

/** What was found in a folder, as the next call can name it. */
export function nameFound(path: string, folder: unknown): string {
  const searched = typeof folder === 'string' ? folder.trim() : ''
  return !searched || searched === '.' || isAbsolutePath(path) ? path : joinFsPath(searched, path)
}

/** The form in which paths are compared, the same for every way to write one. */
export function normalizePath(path: string, separators = /[\\/]+/g): string {
  const unified = path.replace(separators, '/')
  const root = unified.startsWith('/') ? '/' : ''
  const segments: string[] = []
  for (const segment of unified.split('/')) {
    if (!segment || segment === '.') continue
    if (segment !== '..') segments.push(segment)
    else if (segments.length && segments.at(-1) !== '..') segments.pop()
    else if (!root) segments.push('..')
  }
  const normalized = root + segments.join('/')
  return /^[A-Za-z]:/.test(normalized) ? normalized.toLowerCase() : normalized
}

/** Whether the path is the folder or lies below it. Nothing lies in a folder without a name. */
export function isPathInside(path: string, folder: string): boolean {
  // Where folders begin with "/", "\" is part of a name: "/work\x" lies beside "/work".
  const readings = folder.startsWith('/') ? [/[\\/]+/g, /\/+/g] : [/[\\/]+/g]
  return readings.every((separators) => {
    const [inner, outer] = [normalizePath(path, separators), normalizePath(folder, separators)]
    if (!outer.trim()) return false
    return inner === outer || inner.startsWith(outer.endsWith('/') ? outer : `${outer}/`)
  })
}

export const isInside = (path: string, folder: string | undefined): boolean =>
  !!folder && isPathInside(path, folder)

/**
 * The names of the path below the folder, alike for all spellings that some system takes for the same: without regard to
 * capital letters, or with dots and blanks behind.
 */
export const namesBelow = (path: string, folder: string | undefined): string[] =>
  normalizePath(path)
    .slice(normalizePath(folder ?? '').length + 1)
    .split('/')
    .map((name) => name.replace(/\p{Cf}|[. ]*(:.*)?$/gsu, '').toUpperCase())

/** What models are told of every path that they may give. */
export const PATH_DESCRIPTION = 'Absolute path or relative to the working folder'
