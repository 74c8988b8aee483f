/**
 * Which files a call may reach, and which of these only once the user has agreed. The rules compare paths as
 * texts; where a link leads is looked up just before the file is touched.
 */

import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { failure, orThrow } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { ending } from '../../stores/chat/call-endings.ts'
import { mayFollowLink } from '../../stores/outward-links.ts'
import { getHome } from '../agent/prompt/agent-system.ts'
import { getChatFolder, isByChat } from '../bots/bot-folders.ts'
import { askAboutEach } from './ask-about-each.ts'
import { type ChatReach, closedToSearch, isInstruction, isOpenToChat } from './chat-reach.ts'
import { runsLater } from './runs-later.ts'
import { beginsAtHome, isInside, isPathInside, namesBelow, resolveToolPath } from './tool-paths.ts'
import type { CallingBot, ToolContext } from './tool-types.ts'

type Mode = 'read' | 'write'

/** Whether the user has to approve writing a file, for all tools that write. */
export function needsWriteApproval(input: Record<string, unknown>, context: ToolContext): ApprovalNeed {
  const { workingFolder, bot } = context
  const path = resolveToolPath(input.file_path, context)
  const ownFolder = getOwnFolder(context)
  if (bot) return !isOpenToChat(path, { bot, workingFolder, ownFolder }, 'write')
  if (isOwnFile(path, workingFolder, ownFolder)) return 'each time'
  if (runsLater(path, { workingFolder, home: getHome(context) })) return askAboutEach()
  if (!isInside(path, workingFolder)) return true
  // Once the agent has read strangers' words, they could make it write instructions for later agents, or commands that git
  // runs.
  return isInstruction(path, workingFolder) && context.holdsChat?.() === true
}

/**
 * Whether a command names the application's folder. Commands can reach everything, so only their text can be checked. The
 * skills in that folder may be named, and so may a working folder inside it.
 */
export function namesOwnFolder(command: string, context: ToolContext): boolean {
  const folder = getOwnFolder(context)
  if (folder === undefined) return true
  const name = folder.split(/[\\/]/).at(-1)?.toLowerCase()
  if (!name) return false
  const { workingFolder = '' } = context
  // A command that works in the application's own folder need not name it.
  if (isInside(workingFolder, folder) && isInside(folder, workingFolder)) return true
  const free = [joinFsPath(folder, 'skills'), ...(isInside(workingFolder, folder) ? [workingFolder] : [])]
  return command.split(/[\s'"`;|&()<>=,]+/).some((word) => {
    const at = word.toLowerCase().indexOf(name)
    if (at < 0) return false
    const path = folder + word.slice(at + name.length)
    return !free.some((place) => isInside(path, place))
  })
}

export function needsReadApproval(
  path: string | undefined,
  context: Pick<ToolContext, 'workingFolder' | 'sshConnectionId' | 'bot'>,
): boolean {
  const { bot, workingFolder } = context
  if (!bot) return isOnOtherComputer(path, context)
  return !isOpenToChat(path, { bot, workingFolder, ownFolder: getOwnFolder(context) }, 'read')
}

/**
 * On Windows, a path may begin with the name of a computer. The mere look at it offers that computer the user's sign-in, and
 * tells it the rest of the path. A computer that holds the working folder or the user's own files has both already.
 */
export function isOnOtherComputer(
  path: string | undefined,
  context: Pick<ToolContext, 'workingFolder' | 'sshConnectionId'>,
): boolean {
  const [computer] = /^[\\/]{2}[^\\/]*/.exec(path ?? '') ?? []
  const ownFolder = getOwnFolder(context)
  if (!computer || !ownFolder || /^\/(?!\/)/.test(ownFolder)) return false
  return ![context.workingFolder, getHome(context), ownFolder].some((folder) =>
    isInside(folder?.toLowerCase() ?? '', computer.toLowerCase()),
  )
}

/**
 * Fails when a link leads the call to a place that it may not touch, or not without approval: otherwise, whoever made the
 * files of a folder could lead an agent out of it. Answers the place, for the tool that then uses the file.
 */
export async function checkRealPath(
  path: string,
  context: ToolContext,
  mode: Mode,
): Promise<string | undefined> {
  if (beginsAtHome(path)) throw new Error(`The home folder is not known there. Name ${path} from the root.`)
  if (context.bot) return checkForBot(path, context, context.bot, mode)
  if (mode === 'read' && isByChat(path)) context.noteChat?.()
  return mode === 'write' ? checkForWriting(path, context) : checkForReading(path, context)
}

async function checkForBot(path: string, context: ToolContext, bot: CallingBot, mode: Mode): Promise<string> {
  const { permissions, writesMemory } = bot
  const real = (path: string) => getRealPath(path, context)
  const named = [context.workingFolder, getOwnFolder(context), bot.folder, bot.home]
  const [realPath, workingFolder, ownFolder, folder, home, ...prefixes] = await Promise.all([
    real(path),
    ...[...named, ...permissions.readablePathPrefixes].map((each) => each && real(each)),
  ])
  const readablePathPrefixes = prefixes.filter((prefix) => prefix !== undefined)
  const reach: ChatReach = {
    workingFolder,
    ownFolder,
    bot: { folder, home, permissions: { ...permissions, readablePathPrefixes }, writesMemory },
  }
  if (!isOpenToChat(realPath, reach, mode)) throw failure('notPermitted', ending('notPermitted').error)
  return realPath
}

async function checkForWriting(path: string, context: ToolContext): Promise<string | undefined> {
  const { workingFolder } = context
  const [own, home] = [getOwnFolder(context), getHome(context)]
  // No question here: the user was already asked about the application's own files by their names.
  if (isOwnFile(path, workingFolder, own)) return undefined
  const real = (path: string) => getRealPath(path, context)
  const [target, realOwn, realFolder, realHome] = await Promise.all([
    real(path),
    own && real(own),
    workingFolder && real(workingFolder),
    home && real(home),
  ])
  const leadsToOwn = isOwnFile(target, realFolder, realOwn)
  const leadsOut = leadsToOwn || (isInside(path, workingFolder) && !isInside(target, realFolder))
  const leadsToRun =
    runsLater(target, { workingFolder: realFolder, home: realHome }) &&
    !runsLater(path, { workingFolder, home })
  if (leadsOut || leadsToRun) {
    const asked = leadsToOwn ? `${own}${target.slice(realOwn?.length)}` : target
    throw new Error(
      `${path} leads through a link to ${asked}${leadsOut ? ', outside the working folder' : ''}. To write there, use that path: the user is then asked.`,
    )
  }
  return target
}

/**
 * Agents read unasked, also outside of the working folder. But whoever has made the folder would choose by a link there which
 * of the user's files goes to the model's service. For AGENTS.md he may have said yes above the message field.
 *
 * A job that has read a chat and reports there could be talked into telling it what stands in any file. From then on it reads
 * its own folder and that of the chat alone.
 */
async function checkForReading(path: string, context: ToolContext): Promise<string | undefined> {
  const { workingFolder, deliversTo } = context
  const chat = deliversTo && context.holdsChat?.() ? deliversTo : undefined
  const folders = [workingFolder, chat && getChatFolder(chat.pluginId, chat.chatId)]
  const folder = folders.find((each) => isInside(path, each))
  if (!folder && !chat) return undefined
  const [target, realFolder] = await Promise.all([
    getRealPath(path, context),
    folder && getRealPath(folder, context),
  ])
  // Links into `node_modules` are followed, since package managers make them in larger projects, and no secrets lie there.
  const isPackage = namesBelow(target, '').includes('NODE_MODULES')
  if (isPackage || isInside(target, realFolder) || mayFollowLink({ ...context, path }, target)) return target
  // The refusal does not name the place, or the agent would read it directly next.
  if (await context.askAboutPlace?.(target)) return target
  const reason = context.jobId === undefined ? 'denied' : 'unattended'
  throw failure(reason, ending(reason).error)
}

export async function getRealPath(path: string, context: ToolContext): Promise<string> {
  return orThrow(await sessionFiles(context)('realPath', { path })).path
}

/**
 * The application's own files, such as the settings that say what needs approval. Whoever works on the whole home folder
 * finds them there. The folder of a bot or its chat lies the other way round, inside the application's, and is free.
 */
function isOwnFile(path: string, workingFolder: string | undefined, ownFolder: string | undefined): boolean {
  if (ownFolder === undefined) return true
  // Many disks tell no capital letters apart.
  if (!isPathInside(path.toLowerCase(), ownFolder.toLowerCase())) return false
  return !isInside(path, workingFolder) || isInside(ownFolder, workingFolder)
}

/** The application's folder. It lies on this machine: a server has none, whatever lies there at the same path. */
const getOwnFolder = ({ sshConnectionId }: Pick<ToolContext, 'sshConnectionId'>): string | undefined =>
  sshConnectionId ? '' : ipcClient.getDataDir()

/** The folders that a search for a bot's chat skips, even if it begins in a folder that may be read. */
export const closedTo = (context: ToolContext): string[] | undefined =>
  context.bot && closedToSearch(context.bot, getOwnFolder(context))
