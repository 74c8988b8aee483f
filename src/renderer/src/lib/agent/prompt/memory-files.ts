/**
 * What agents keep between sessions: MEMORY.md in the data directory, shared by all of them, and AGENTS.md in the
 * working folder. Every run reads both afresh. The global one is also watched, for those who show or record that
 * it has changed. A file that cannot be read counts as no memory, and the run goes on without it.
 */
import type { ChannelClient } from '#shared/channel/client.ts'
import { errorMessage } from '#shared/error-message.ts'
import { joinFsPath, normalizeWatchPath } from '../../../base/ipc/fs-path.ts'
import { sessionFiles } from '../../../base/ipc/session-files.ts'
import type { Session } from '../../../stores/chat/session.ts'

export interface GlobalMemory {
  /** Absent while the home folder is not known. */
  path?: string | undefined
  /** Absent when the file is missing, unreadable or blank. */
  content?: string | undefined
}

export interface GlobalMemorySnapshot extends GlobalMemory {
  /** One more with each change that was seen. */
  version: number
  updatedAt?: number | undefined
}

type Listener = (snapshot: GlobalMemorySnapshot) => void

let snapshot: GlobalMemorySnapshot = { version: 0 }
let isWatched = false
const listeners = new Set<Listener>()

/** From the machine that the session works on: agents keep it up with the same tools as its other files. */
export async function loadProjectMemory(
  ipc: ChannelClient,
  { workingFolder, sshConnectionId }: Pick<Session, 'workingFolder' | 'sshConnectionId'>,
): Promise<string | undefined> {
  if (!workingFolder) return undefined
  return loadOptionalMemoryFile(ipc, joinFsPath(workingFolder, 'AGENTS.md'), sshConnectionId)
}

interface Reading {
  content: Promise<string | undefined>
  /** What all get who have asked since it began: the file may have changed behind it. */
  next?: Promise<string | undefined>
}

/** Those under way, by file. A folder that sleeps is not asked again and again before it has answered. */
const readings = new Map<string, Reading>()

function loadOptionalMemoryFile(
  ipc: ChannelClient,
  path: string,
  sshConnectionId?: string,
): Promise<string | undefined> {
  const file = `${sshConnectionId}\n${path}`
  const reading = readings.get(file)
  if (reading) {
    reading.next ??= reading.content.then(() => loadOptionalMemoryFile(ipc, path, sshConnectionId))
    return reading.next
  }
  const content = readMemoryFile(ipc, path, sshConnectionId).finally(() => readings.delete(file))
  readings.set(file, { content })
  return content
}

async function readMemoryFile(
  ipc: ChannelClient,
  path: string,
  sshConnectionId: string | undefined,
): Promise<string | undefined> {
  try {
    const file = await sessionFiles({ ipc, sshConnectionId })('readText', { path })
    return file.error === undefined && file.content.trim() ? file.content : undefined
  } catch (error) {
    console.warn(`[Memory] ${path} could not be read: ${errorMessage(error)}`)
    return undefined
  }
}

export async function loadGlobalMemorySnapshot(ipc: ChannelClient): Promise<GlobalMemory> {
  const path = await resolveGlobalMemoryPath(ipc)
  if (path === undefined) return {}
  const content = await refreshGlobalMemoryContent(ipc, path)
  await ensureGlobalMemoryWatcher(ipc, path)
  return { path, content }
}

export function getGlobalMemorySnapshot(): GlobalMemorySnapshot {
  return snapshot
}

/** Answers the function that ends the subscription. */
export function subscribeGlobalMemoryUpdates(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Where the global memory lies, whether the file exists or not. */
export async function resolveGlobalMemoryPath(ipc: ChannelClient): Promise<string | undefined> {
  if (snapshot.path !== undefined) return snapshot.path
  try {
    const home = await ipc.invoke('AppInfo.getHomeDir')
    if (!home.trim()) return undefined
    const path = joinFsPath(home, '.Zenthari', 'MEMORY.md')
    snapshot = { ...snapshot, path }
    return path
  } catch (error) {
    console.warn(`[Memory] The home folder is not known: ${errorMessage(error)}`)
    return undefined
  }
}

async function refreshGlobalMemoryContent(ipc: ChannelClient, path: string): Promise<string | undefined> {
  const content = await loadOptionalMemoryFile(ipc, path)
  // Asked only now: another reading, such as that of a run, may have seen the same change meanwhile.
  const isChanged = content !== snapshot.content || path !== snapshot.path
  snapshot = { ...snapshot, path, content }
  if (isChanged) {
    snapshot = { ...snapshot, version: snapshot.version + 1, updatedAt: Date.now() }
    for (const listener of listeners) listener(snapshot)
  }
  return content
}

/** Once for good, since the path never changes. A file that is not there yet is noticed by the next run. */
async function ensureGlobalMemoryWatcher(ipc: ChannelClient, path: string): Promise<void> {
  if (isWatched) return
  isWatched = true
  const key = normalizeWatchPath(path)
  ipc.on('FsService.fileChanged', (changed) => {
    if (normalizeWatchPath(changed.path) === key) void refreshGlobalMemoryContent(ipc, path)
  })
  try {
    await ipc.invoke('FsService.watchFile', { path })
  } catch (error) {
    console.warn(`[Memory] ${path} is not watched: ${errorMessage(error)}`)
  }
}
