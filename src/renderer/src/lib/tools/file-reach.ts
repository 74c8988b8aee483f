/**
 * Which files a call may reach, and which of these only once the user has agreed. The rules compare paths as
 * texts; where a link leads is looked up just before the file is touched.
 */

import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { beginsAtHome, isPathInside, normalizePath, resolveToolPath } from './tool-paths.ts'
import type { CallingBot, ToolContext } from './tool-types.ts'

type Mode = 'read' | 'write'
interface Reach {
  workingFolder?: string | undefined
  /** The application's. While it is not known, any file may lie in it. */
  ownFolder: string | undefined
  bot?: Pick<CallingBot, 'home' | 'permissions' | 'writesMemory'> | undefined
}

/** What models read of every call that a bot's permissions forbid; the cards say more, and where to change them. */
export const NOT_PERMITTED = "This bot's permissions do not allow it."

/**
 * The limits of a run that answers a bot's chat; every other run has none. Beyond its own folder it reaches only what the
 * permissions name, and never what would change these.
 */
function isPluginPathAllowed(path: string | undefined, reach: Reach, mode: Mode): boolean {
  const { bot, workingFolder, ownFolder } = reach
  if (!bot) return true
  if (!path) return false
  const { home, permissions, writesMemory } = bot
  const isWithin = isInside(path, workingFolder)
  if (mode === 'write') {
    if (permissions.allowWriteOutside) return !isOwnFile(path, workingFolder, ownFolder)
    const names = namesWithin(path, workingFolder)
    return isWithin && !isOfRepository(names) && (writesMemory === true || !isMemoryFile(names))
  }
  if (isWithin || (permissions.allowReadHome && isInside(path, home))) return true
  return prefixesOf(permissions).some((prefix) => isPathInside(path, prefix))
}

/** Alike for all ways in which some system writes them: without regard to capital letters, or with dots and blanks behind. */
const namesWithin = (path: string, folder: string | undefined): string[] =>
  normalizePath(path)
    .slice(normalizePath(folder ?? '').length + 1)
    .split('/')
    .map((name) => name.replace(/\p{Cf}|[. ]*(:.*)?$/gsu, '').toUpperCase())

const isMemoryFile = (names: string[]) => names.length === 1 && names[0] === 'AGENTS.MD'

/**
 * The settings of a repository name commands, which run as soon as the owner of the bot, or the prompt of his terminal, asks
 * there for its state. Any folder with a HEAD is taken for one.
 */
const isOfRepository = (names: string[]) => names.includes('.GIT') || names.at(-1) === 'HEAD'

/** The rule of every tool that writes a file. */
export function needsWriteApproval(input: Record<string, unknown>, context: ToolContext): ApprovalNeed {
  const { workingFolder, bot, hasReadChat } = context
  const path = resolveToolPath(input.file_path, context)
  const ownFolder = getOwnFolder(context)
  if (bot) return !isPluginPathAllowed(path, { bot, workingFolder, ownFolder }, 'write')
  if (isOwnFile(path, workingFolder, ownFolder)) return 'each time'
  if (!isInside(path, workingFolder)) return true
  // Others would have these say what the next agents do, or what git runs.
  const names = namesWithin(path, workingFolder)
  return hasReadChat === true && (isMemoryFile(names) || isOfRepository(names))
}

export function needsReadApproval(
  path: string | undefined,
  context: Pick<ToolContext, 'workingFolder' | 'sshConnectionId' | 'bot'>,
): boolean {
  return !isPluginPathAllowed(path, { ...context, ownFolder: getOwnFolder(context) }, 'read')
}

/**
 * Fails when a link leads the call to where it may not go, or not unasked: whoever has made the files of a folder
 * could else take an agent out of it.
 */
export async function checkRealPath(path: string, context: ToolContext, mode: Mode): Promise<void> {
  const { workingFolder, bot } = context
  if (beginsAtHome(path)) throw new Error(`The home folder is not known there. Name ${path} from the root.`)
  const real = (path: string) => getRealPath(path, context)
  if (bot) {
    const { home, permissions, writesMemory } = bot
    const ownFolder = getOwnFolder(context)
    const readablePathPrefixes = await Promise.all(prefixesOf(permissions).map(real))
    const reach: Reach = {
      workingFolder: workingFolder && (await real(workingFolder)),
      ownFolder: ownFolder && (await real(ownFolder)),
      bot: {
        home: home && (await real(home)),
        permissions: { ...permissions, readablePathPrefixes },
        writesMemory,
      },
    }
    if (!isPluginPathAllowed(await real(path), reach, mode)) throw new Error(NOT_PERMITTED)
  } else if (mode === 'write') {
    const own = getOwnFolder(context)
    // For these the user was asked by their names.
    if (isOwnFile(path, workingFolder, own)) return
    const [target, realOwn] = [await real(path), own && (await real(own))]
    const realFolder = workingFolder && (await real(workingFolder))
    const leadsToOwn = isOwnFile(target, realFolder, realOwn)
    if (leadsToOwn || (isInside(path, workingFolder) && !isInside(target, realFolder))) {
      const asked = leadsToOwn ? `${own}${target.slice(realOwn?.length)}` : target
      throw new Error(
        `${path} leads through a link to ${asked}, outside the working folder. To write there, use that path: the user is then asked.`,
      )
    }
  }
}

export async function getRealPath(path: string, context: ToolContext): Promise<string> {
  const answer = await sessionFiles(context)('realPath', { path })
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer.path
}

/** A blank line in the settings stands for no folder, least of all for the host's own. */
function prefixesOf({ readablePathPrefixes }: CallingBot['permissions']): string[] {
  return (readablePathPrefixes ?? []).filter((prefix) => prefix.trim())
}

const isInside = (path: string, folder: string | undefined) => !!folder && isPathInside(path, folder)

/**
 * The application's own files, such as the settings that say what needs approval. Whoever works on the whole home folder
 * finds them there. A bot's working folder lies the other way round, inside the application's, and is free.
 */
function isOwnFile(path: string, workingFolder: string | undefined, ownFolder: string | undefined): boolean {
  if (ownFolder === undefined) return true
  // Many disks tell no capital letters apart.
  if (!isPathInside(path.toLowerCase(), ownFolder.toLowerCase())) return false
  return !isInside(path, workingFolder) || isInside(ownFolder, workingFolder)
}

/** It lies on this machine, whatever a server may have at the same path: there it is none, and has no name. */
const getOwnFolder = ({ sshConnectionId }: Pick<ToolContext, 'sshConnectionId'>): string | undefined =>
  sshConnectionId ? '' : ipcClient.getDataDir()
