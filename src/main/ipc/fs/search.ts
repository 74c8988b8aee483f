/** Searches run on threads of their own, so that neither a huge folder nor a bad expression holds up the host. */
import { stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import type { GrepAnswer } from '#shared/services/file-operations.ts'
import { runWorker } from '../../run-worker.ts'
import type { GlobTask } from './glob-worker.ts'
import type { GrepMessage, GrepTask } from './grep-worker.ts'
import { MAX_RESULTS } from './searched-files.ts'

interface GrepRequest {
  pattern: string
  path?: string | undefined
  include?: string | undefined
}

export async function grepFiles(
  { pattern, path = '.', include }: GrepRequest,
  signal?: AbortSignal,
  limit = 30_000,
): Promise<GrepAnswer | Failed> {
  const started = performance.now()
  const target = resolve(path)
  const found = await stat(target).catch(() => null)
  if (!found?.isFile() && !found?.isDirectory()) return { error: `Search path does not exist: ${target}` }
  try {
    new RegExp(pattern, 'i')
  } catch (error) {
    return { error: `Invalid regex pattern: ${error}` }
  }

  const task: GrepTask = {
    pattern,
    include,
    root: found.isFile() ? dirname(target) : target,
    file: found.isFile() ? target : undefined,
    maxResults: MAX_RESULTS,
  }
  const messages = await runWorker<GrepMessage>(new URL('./grep-worker.ts', import.meta.url), task, {
    signal,
    limit,
  })
  const results = messages
    .filter((message) => message !== 'complete')
    .map((match) => (task.file ? { ...match, file: '' } : match))
  return {
    results,
    truncated: results.length === MAX_RESULTS,
    timedOut: results.length === messages.length,
    searchTime: Math.round(performance.now() - started),
  }
}

export async function globFiles(
  { pattern, path = '.' }: { pattern: string; path?: string | undefined },
  signal: AbortSignal,
): Promise<string[] | Failed> {
  const task: GlobTask = { pattern, cwd: resolve(path) }
  const found = await stat(task.cwd).catch(() => null)
  if (!found?.isDirectory()) return { error: `There is no such folder: ${task.cwd}` }
  const [paths] = await runWorker<string[]>(new URL('./glob-worker.ts', import.meta.url), task, { signal })
  if (paths) return paths
  throw new Error('The search took too long or found too much. Name a smaller folder or a narrower pattern.')
}
