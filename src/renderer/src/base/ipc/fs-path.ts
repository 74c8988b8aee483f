/**
 * Paths of any machine that a session can work on: the page itself cannot ask which system that is, so a path
 * goes on in the way it has begun.
 */

export function detectPathSeparator(path: string): '\\' | '/' {
  return path.includes('\\') ? '\\' : '/'
}

/** Segments may carry separators at their ends; empty ones are left out. */
export function joinFsPath(base: string, ...segments: string[]): string {
  const folder = base.replace(/[\\/]+$/, '')
  const separator = detectPathSeparator(folder)
  const rest = segments
    .map((segment) => segment.replace(/^[\\/]+|[\\/]+$/g, ''))
    .filter(Boolean)
    .join(separator)
  // The root folder has lost its only separator above, and gets it back.
  if (!folder) return base ? `/${rest}` : rest
  return rest ? folder + separator + rest : folder
}

/** The path relative to the folder, if it lies below that. */
export function pathFrom(folder: string | undefined, path: string): string {
  const root = folder?.replace(/[\\/]+$/, '')
  const isBelow = root !== undefined && path.startsWith(root) && /^[\\/]./.test(path.slice(root.length))
  return isBelow ? path.slice(root.length + 1) : path
}
