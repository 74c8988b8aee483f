/*
 * Finds the paths below a folder that match a pattern, on a worker thread. The task arrives as the
 * worker's data, and one message goes back: the paths, or an error in their place.
 */
import { parentPort, workerData } from 'node:worker_threads'
import type { OrFailed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { readPathPattern } from '#shared/path-pattern.ts'
import type { GlobAnswer } from '#shared/services/file-operations.ts'
import { FOUND_TOO_MUCH, MAX_PATHS } from './searched-files.ts'
import { walkFolder } from './walk-folder.ts'

export interface GlobTask {
  root: string
  pattern: string
  closed: string[]
}

parentPort?.postMessage(findPaths(workerData as GlobTask))

function findPaths({ root, pattern, closed }: GlobTask): OrFailed<GlobAnswer> {
  const wantsFolders = pattern.endsWith('/')
  try {
    const filter = readPathPattern(pattern.replace(/\/+$/, ''))
    const paths: string[] = []
    const notSearched = walkFolder(
      root,
      filter,
      (path, entry) => {
        if (filter.accepts(path) && (!wantsFolders || entry.isDirectory())) paths.push(path)
        // One path beyond MAX_PATHS is let in, which tells a full answer from one that is too
        // large.
        return paths.length <= MAX_PATHS
      },
      closed,
    )
    return paths.length > MAX_PATHS ? { error: FOUND_TOO_MUCH } : { paths, notSearched }
  } catch (error) {
    return { error: errorMessage(error) }
  }
}
