/**
 * Which files the people of a bot's chat reach through its agent. Each chat has a folder of its own, and reads what the
 * owner has put into the bot's folder. What is written for one chat, no other finds, whatever else is allowed.
 */
import { CHATS } from '#shared/bot-chats.ts'
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { isInside, namesBelow } from './tool-paths.ts'
import type { CallingBot } from './tool-types.ts'

export interface ChatReach {
  /** The chat's own folder. */
  workingFolder?: string | undefined
  /** The application's own folder. While it is not known, no file is open to the chat, since any could lie in it. */
  ownFolder: string | undefined
  bot: Pick<CallingBot, 'folder' | 'home' | 'permissions' | 'writesMemory'>
}

export function isOpenToChat(path: string | undefined, reach: ChatReach, mode: 'read' | 'write'): boolean {
  if (!path || reach.ownFolder === undefined) return false
  if (reach.bot.writesMemory) return isOpenForMemory(path, reach.bot.folder, mode)
  return mode === 'read' ? isReadable(path, reach) : isWritable(path, reach)
}

/**
 * What an agent may read and write that only updates the `AGENTS.md` of the bot's folder. This file instructs the agent in
 * all chats, so it is made from the owner's files alone.
 */
const isOpenForMemory = (path: string, folder: string | undefined, mode: 'read' | 'write') =>
  isInside(path, folder) && (mode === 'read' ? !isOfChats(path, folder) : isMemoryFile(path, folder))

function isReadable(path: string, { workingFolder, ownFolder, bot }: ChatReach): boolean {
  const { folder, home, permissions } = bot
  const isNamed = (prefix: string) => isInside(path, prefix)
  if (isInside(path, workingFolder)) return true
  if (isInside(path, folder)) return !isOfChats(path, folder)
  const isOpen = permissions.allowReadHome && isInside(path, home)
  if (!isOwn(path, ownFolder)) return isOpen || permissions.readablePathPrefixes.some(isNamed)
  // Within the application's folder only `FOR_ALL_AGENTS` is readable, since all conversations are stored there as well.
  return isOpen && FOR_ALL_AGENTS.includes(namesBelow(path, ownFolder)[0] ?? '')
}

const FOR_ALL_AGENTS = ['MEMORY.MD', 'SKILLS']

function isWritable(path: string, { workingFolder, ownFolder, bot }: ChatReach): boolean {
  if (isInside(path, workingFolder)) return !isInstruction(path, workingFolder)
  return bot.permissions.allowWriteOutside && !isOwn(path, ownFolder)
}

/** Compares without regard to capital letters, as many disks do. */
const isOwn = (path: string, ownFolder: string | undefined) =>
  isInside(path.toLowerCase(), ownFolder?.toLowerCase())

const isOfChats = (path: string, folder: string | undefined) =>
  namesBelow(path, folder)[0] === CHATS.toUpperCase()

const isMemoryFile = (path: string, folder: string | undefined) =>
  namesBelow(path, folder).join('/') === 'AGENTS.MD'

/**
 * Files that say what the next agents do, or what programs run as soon as somebody works there: nearly all begin with a dot.
 * Any folder with a HEAD is taken for a repository, whose settings name commands.
 */
export function isInstruction(path: string, folder: string | undefined): boolean {
  const names = namesBelow(path, folder)
  return isMemoryFile(path, folder) || names.at(-1) === 'HEAD' || names.some((name) => name.startsWith('.'))
}

/** Folders that a search for the chat skips, even when it begins in a folder above them. */
export const closedToSearch = ({ folder }: CallingBot, ownFolder: string | undefined): string[] =>
  folder && ownFolder ? [ownFolder, joinFsPath(folder, CHATS)] : []
