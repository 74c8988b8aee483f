/**
 * What agents keep between sessions: MEMORY.md in the data directory, shared by all of them, and AGENTS.md in the
 * working folder. Every run reads both afresh. The global one is also watched, for those who show or record that
 * it has changed. A file that cannot be read counts as no memory, and the run goes on without it.
 */
import { errorMessage } from '#shared/error-message.ts'
import { joinFsPath } from '../../../base/ipc/fs-path.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { orThrow } from '../../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../../base/ipc/session-files.ts'
import { watchFile } from '../../../base/ipc/watch-file.ts'
import type { Session } from '../../../stores/chat/session.ts'
import { mayFollowLink, noteOutwardLink } from '../../../stores/outward-links.ts'
import { findInstructingFolder } from '../../bots/bot-folders.ts'
import { isPathInside } from '../../tools/tool-paths.ts'

export interface GlobalMemory {
  /** Absent while the host cannot be reached. */
  path?: string | undefined
  /** Absent when the file is missing, unreadable or blank. */
  content?: string | undefined
}

export interface GlobalMemorySnapshot extends GlobalMemory {
  /** Grows by one with each change of the file. */
  version: number
  updatedAt?: number | undefined
}

type Listener = (snapshot: GlobalMemorySnapshot) => void

let snapshot: GlobalMemorySnapshot = { version: 0 }
let stopWatching: (() => void) | undefined
const listeners = new Set<Listener>()

/** Reads the file on the machine that the session works on: agents keep it up with the same tools as their other files. */
export async function loadProjectMemory({
  workingFolder,
  sshConnectionId,
}: Pick<Session, 'workingFolder' | 'sshConnectionId'>): Promise<string | undefined> {
  if (!workingFolder) return undefined
  const { path, folder } = findProjectMemory(workingFolder, sshConnectionId)
  return loadOptionalMemoryFile(path, { workingFolder: folder, sshConnectionId })
}

export function findProjectMemory(workingFolder: string, sshConnectionId: string | undefined) {
  const folder = sshConnectionId ? workingFolder : findInstructingFolder(workingFolder)
  return { folder, path: joinFsPath(folder, 'AGENTS.md') }
}

interface Reading {
  content: Promise<string | undefined>
  /** The next reading, for all who ask while this one is under way: the file may have changed after it was read. */
  next?: Promise<string | undefined>
}

/** Readings under way, by file. A folder on a sleeping disk is not asked again before it has answered. */
const readings = new Map<string, Reading>()

type Place = Pick<Session, 'workingFolder' | 'sshConnectionId'>

function loadOptionalMemoryFile(path: string, place: Place = {}): Promise<string | undefined> {
  const file = `${place.sshConnectionId}\n${path}`
  const reading = readings.get(file)
  if (reading) {
    reading.next ??= reading.content.then(() => loadOptionalMemoryFile(path, place))
    return reading.next
  }
  const content = readMemoryFile(path, place).finally(() => readings.delete(file))
  readings.set(file, { content })
  return content
}

const LEADS_OUT =
  '(This file was not read: it is a link that leads out of the working folder, and the user has not agreed to it yet.)'

async function readMemoryFile(path: string, { workingFolder, ...place }: Place): Promise<string | undefined> {
  const files = sessionFiles(place)
  const follow = async (path: string) => orThrow(await files('realPath', { path })).path
  try {
    let realPath: string | undefined
    if (workingFolder) {
      const [found, folder] = await Promise.all([follow(path), follow(workingFolder)])
      const isOutside = !isPathInside(found, folder)
      noteOutwardLink({ path, ...place }, isOutside ? found : undefined)
      if (isOutside && !mayFollowLink({ path, ...place }, found)) return LEADS_OUT
      realPath = found
    }
    const file = await files('readText', { path, realPath })
    return file.error === undefined && file.content.trim() ? file.content : undefined
  } catch (error) {
    console.warn(`[Memory] ${path} could not be read: ${errorMessage(error)}`)
    return undefined
  }
}

export async function loadGlobalMemorySnapshot(): Promise<GlobalMemory> {
  const path = await resolveGlobalMemoryPath()
  if (path === undefined) return {}
  const isMissing = snapshot.content === undefined
  const reading = refreshGlobalMemoryContent(path)
  // A file that is not there cannot be watched, so the next run tries it again.
  if (isMissing) {
    stopWatching?.()
    stopWatching = watchFile(path, async () => {
      await refreshGlobalMemoryContent(path)
      return true
    })
  }
  return { path, content: await reading }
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
export async function resolveGlobalMemoryPath(): Promise<string | undefined> {
  try {
    // The host names its data directory before it answers the first request, so any request will do.
    if (ipcClient.getDataDir() === undefined) await ipcClient.invoke('AppInfo.getHomeDir')
  } catch (error) {
    console.warn(`[Memory] The host cannot be reached: ${errorMessage(error)}`)
  }
  const folder = ipcClient.getDataDir()
  return folder && joinFsPath(folder, 'MEMORY.md')
}

async function refreshGlobalMemoryContent(path: string): Promise<string | undefined> {
  const content = await loadOptionalMemoryFile(path)
  // Compared only after the file was read: another reading, such as that of a run, may have seen the same change meanwhile.
  const isChanged = content !== snapshot.content
  snapshot = { ...snapshot, path, content }
  if (isChanged) {
    snapshot = { ...snapshot, version: snapshot.version + 1, updatedAt: Date.now() }
    for (const listener of listeners) listener(snapshot)
  }
  return content
}
