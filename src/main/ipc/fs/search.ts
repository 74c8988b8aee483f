/** Searches run on threads of their own, so that neither a huge folder nor a bad expression holds up the host. */
import { stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Failed, OrFailed } from '#shared/answers.ts'
import { splitPathPattern } from '#shared/path-pattern.ts'
import type { GlobAnswer, GrepAnswer, GrepMatch } from '#shared/services/file-operations.ts'
import { realPath } from '../../real-path.ts'
import { runWorker } from '../../run-worker.ts'
import type { GlobTask } from './glob-worker.ts'
import type { GrepMessage, GrepTask } from './grep-worker.ts'
import { checkSearch, FOUND_TOO_MUCH, MAX_RESULTS, noFolder } from './searched-files.ts'

interface GrepRequest {
  pattern: string
  path?: string | undefined
  include?: string | undefined
  /**
   * Folders that a search must not enter. Without any, links in the path are not resolved
   * beforehand.
   */
  closed?: string[] | undefined
  limitMs?: number | undefined
}

export async function grepFiles(
  { pattern, path = '.', include = '', closed, limitMs: limit = 30_000 }: GrepRequest,
  signal?: AbortSignal,
): Promise<GrepAnswer | Failed> {
  const started = performance.now()
  const target = resolve(path)
  const found = await stat(target).catch(() => null)
  // Pipes and devices are refused like a missing path, since they are neither file nor folder.
  if (!found?.isFile() && !found?.isDirectory()) return noFolder(`Search path does not exist: ${target}`)
  const search = checkSearch(pattern, include)
  if (search.error !== undefined) return search

  // A single file is searched as its folder plus its name, because the worker starts from a
  // folder.
  const task: GrepTask = {
    expression: search.expression,
    include,
    ...(await followLinks(found.isFile() ? dirname(target) : target, closed)),
    file: found.isFile() ? basename(target) : undefined,
    maxResults: MAX_RESULTS,
  }
  const messages = await runWorker<GrepMessage>(new URL('./grep-worker.ts', import.meta.url), task, {
    signal,
    limit,
  })
  const results = messages.filter((message): message is GrepMatch => 'text' in message)
  // The worker posts its matches one by one and this summary besides. If time runs out before the
  // summary, the matches so far are still answered, marked as timed out.
  const rest = messages.find((message) => 'more' in message)
  // The caller named a single file itself, so its matches carry no file name.
  return {
    results: task.file ? results.map((match) => ({ ...match, file: '' })) : results,
    truncated: results.length === MAX_RESULTS,
    searchTime: Math.round(performance.now() - started),
    ...(rest ?? { timedOut: true, notSearched: [], documents: [], tooLarge: [], more: [] }),
  }
}

export async function globFiles(
  { pattern, path = '.', closed, limitMs: limit = 30_000 }: Omit<GrepRequest, 'include'>,
  signal: AbortSignal,
): Promise<GlobAnswer | Failed> {
  const searched = resolve(path)
  const found = await stat(searched).catch(() => null)
  if (!found?.isDirectory()) return noFolder(`There is no such folder: ${searched}`)
  // With closed folders, the search begins at `searched` itself and meets each of them on its way down. A pattern could
  // otherwise begin inside of one.
  const { folder, rest } = closed?.length ? { folder: '', rest: pattern } : splitPathPattern(pattern)
  const task: GlobTask = { pattern: rest, ...(await followLinks(resolve(searched, folder), closed)) }
  const [answer] = await runWorker<OrFailed<GlobAnswer>>(new URL('./glob-worker.ts', import.meta.url), task, {
    signal,
    limit,
  })
  // Unlike `grepFiles`, this has no partial answer: a worker that is stopped before it posts
  // leaves the list empty, and the search fails.
  if (!answer) throw new Error(FOUND_TOO_MUCH)
  if (answer.error !== undefined) return answer
  // The worker's names start at its own root, so the folder split off the pattern goes in front
  // again. With the folder "src" and the rest "*.ts", a found "a.ts" becomes "src/a.ts". An empty
  // folder changes nothing.
  const inFolder = (name: string) => join(folder, name)
  return { paths: answer.paths.map(inFolder).sort(), notSearched: answer.notSearched.map(inFolder) }
}

/** Closed folders are known by their real paths, since a link may lead the search into them as well. */
async function followLinks(root: string, closed: string[] = []): Promise<{ root: string; closed: string[] }> {
  if (!closed.length) return { root, closed }
  // Root and closed folders have to be resolved alike, or their paths could not be compared. If
  // one of them fails to resolve, the whole search fails instead of going on without that folder.
  return { root: await realPath(root), closed: await Promise.all(closed.map(realPath)) }
}
