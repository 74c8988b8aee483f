/** Paths of the machine that the host runs on: `/home/maria`, `C:\Users\maria` or `\\server\share`. */

interface PathParts {
  /** Ends with a separator. Empty when the path is relative. */
  root: string
  names: string[]
}

function split(path: string): PathParts {
  const windows = path.match(/^(?:[A-Za-z]:|\\\\[^\\/]+[\\/][^\\/]+)(?=[\\/]|$)/)?.[0]
  if (windows)
    return {
      root: `${windows}\\`,
      names: path
        .slice(windows.length)
        .split(/[\\/]+/)
        .filter(Boolean),
    }
  return { root: path.startsWith('/') ? '/' : '', names: path.split('/').filter(Boolean) }
}

const join = ({ root, names }: PathParts) => root + names.join(root.endsWith('\\') ? '\\' : '/')

export function joinPath(folder: string, name: string): string {
  const { root, names } = split(folder)
  return join({ root, names: [...names, name] })
}

/** The folders on the way to a path and the path itself, the root first. */
export function crumbsOf(path: string): { name: string; path: string }[] {
  const { root, names } = split(path)
  return [
    { name: root === '/' ? root : root.slice(0, -1), path: root },
    ...names.map((name, index) => ({ name, path: join({ root, names: names.slice(0, index + 1) }) })),
  ]
}

export function parentOf(path: string): string | undefined {
  return crumbsOf(path).at(-2)?.path
}

export function nameOf(path: string): string {
  return split(path).names.at(-1) ?? ''
}

/** Windows reads these signs as a folder, a drive or a pattern, and the names below as devices. */
const SIGNS_OF_WINDOWS = /[\\/:*?"<>|\p{Cc}]/gu
const DEVICES_OF_WINDOWS = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i

/** Why nothing at this path can have the name, as the text that says so. */
export function nameProblem(path: string, name: string): 'badName' | 'badNameOnWindows' | undefined {
  if (path.startsWith('/')) return /[/\0]/.test(name) ? 'badName' : undefined
  // Windows drops a dot or space at the end of a name, which may then be the name of another file.
  const isBad = [SIGNS_OF_WINDOWS, DEVICES_OF_WINDOWS, /[. ]$/].some((pattern) => name.search(pattern) >= 0)
  return isBad ? 'badNameOnWindows' : undefined
}

/** Proposes a name that this machine allows, for a file that was named elsewhere. */
export const proposeName = (name: string): string =>
  navigator.userAgent.includes('Windows') ? name.replace(SIGNS_OF_WINDOWS, '_') : name

/** What a typed path means to someone who stands in `folder`. */
export function resolvePath(typed: string, folder: string, home: string): string {
  const text = typed.trim().replace(/^~(?=[\\/]|$)/, () => home)
  const given = split(text)
  const start = split(folder)
  const isWindows = start.root.endsWith('\\')
  const names = given.root ? [] : [...start.names]
  for (const name of given.root || !isWindows ? given.names : text.split(/[\\/]+/)) {
    if (name === '..') names.pop()
    else if (name && name !== '.') names.push(name)
  }
  return join({ root: given.root || start.root, names })
}
