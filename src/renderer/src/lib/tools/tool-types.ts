/** What every tool is: what a model is offered, and what runs when it is called. */

import type { ChannelClient } from '#shared/channel/client.ts'
import type { PluginChat, PluginPermissions } from '#shared/services/bots.ts'
import type { JobNotice } from '#shared/services/jobs.ts'
import type { CallFailure, ReplacedText, ToolResultContent } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import type { AppSettings } from '../../stores/settings-store.ts'
import type { ApproveToolCall, CallingRun } from '../agent/types.ts'

export interface ToolHandler {
  definition: ToolDefinition
  /** Takes the input as the model gave it and checks it itself. A thrown error reaches the model as `error`. */
  execute(input: Record<string, unknown>, context: ToolContext): Promise<ToolResultContent | CallAnswer>
  /** Without it the tool never needs approval. */
  requiresApproval?(input: Record<string, unknown>, context: ToolContext): ApprovalNeed
  /** Calls in a row need not wait for each other. */
  beginsTogether?(input: Record<string, unknown>): boolean
  /** The one file that a call changes, and nothing else. */
  changedFile?(input: Record<string, unknown>): unknown
  /** Where a call works, when not in the working folder. The user decides on that, too. */
  findFolder?(input: Record<string, unknown>, context: ToolContext): Promise<string | undefined>
  /** How a model gets an input across that was longer than its answer may be. */
  whenCutOff?: string

  /** It changes nothing but the conversation's own notes. While an agent plans, it has only such tools. */
  isReadOnly?: boolean
  /** Somebody has to sit in front of the screen: to answer it, or to look at what it shows. Scheduled jobs lack it. */
  needsUser?: 'to answer' | 'to look'
  /** Whether the people of a bot's chat may have it called. Without a rule that takes the permission for the shell. */
  forStrangers?: StrangersRule
  /** It acts on a messaging platform, through one of the user's bots. */
  ofBots?: boolean
  /** It brings what strangers may have written. */
  readsChat?: boolean
  /** It says something where people read it. */
  speaksInChat?: boolean
  /** Its description in a bot's chat, which is not offered it where this answers nothing. */
  describeForChat?(bot: CallingBot): string | undefined
  /** It puts something before the user by itself: an answer may end with it, without a word. */
  answersUser?: boolean
  /** An agent leads its team with it. */
  leadsTeam?: boolean
  /** Whether the members of a team have it, whatever their lead has. Without a rule, whoever leads them decides. */
  forTeammates?: 'always' | 'never'
  /** The switch in the settings that it obeys: while this answers `false`, no model is offered it. */
  isOn?(settings: AppSettings): boolean
  /** Under which heading it is listed, by the texts of "tavrin:tools"; among the others without one. */
  group?: 'fileSystem' | 'search' | 'shell' | 'taskManagement'
}

/** What the model reads of a call, and why it has failed, if it has. */
export interface CallAnswer {
  content: ToolResultContent
  failure?: CallFailure | undefined
}

/** They may be anybody. "unasked": whenever it needs no approval in their chat; "never" hides the tool from them, too. */
export type StrangersRule =
  'always' | 'unasked' | 'never' | ((input: Record<string, unknown>, caller: CallerContext) => boolean)

/** What a call knows of its run. */
export interface ToolContext {
  sessionId?: string | undefined
  /** Relative paths begin here, and writing beyond it is asked about. */
  workingFolder?: string | undefined
  /** File and shell tools then act on that host. */
  sshConnectionId?: string | undefined
  /** Where that led when the run began. A call that would go elsewhere fails. */
  serverAddress?: string | undefined
  signal: AbortSignal
  ipc: ChannelClient
  /** The tool_use block being run. */
  currentToolUseId?: string | undefined
  /** Asks the user whether the call may read the place to which a link leads. */
  askAboutPlace?(path: string): ReturnType<ApproveToolCall>
  /** Keeps the text that the call has replaced in a file, for the user to see. */
  keepReplaced?(replaced: ReplacedText): void
  /** For a call that brings what strangers have written: also the one who has others make it hears of that. */
  noteChat?(): void
  /** Whether any call has brought such words so far. */
  holdsChat?(): boolean
  /** Shows something beside the conversation of the run, once that is on the screen. */
  showBeside?(show: () => void): void
  /** What the run that makes the call may do. Whoever works on its behalf may do no more. */
  caller?: CallingRun | undefined
  /** The teammate that makes the call; without one it is the session's own agent. */
  teammate?: { id: string; name: string } | undefined
  /** The sub-agent that makes the call, by the call that started it. */
  subAgent?: string | undefined

  /** Only runs that answer a bot's chat have it: an outsider speaks there, and what he may reach is limited. */
  bot?: CallingBot | undefined
  /** The chat that a run means by the current one when it answers the owner of its bot. */
  chat?: PluginChat | undefined

  /** The agent definition that a scheduled job runs. */
  callerAgent?: string | undefined
  /** The scheduled job that the run carries out. */
  jobId?: string | undefined
  /** Where its result goes, when that is the chat of a bot. */
  deliversTo?: PluginChat | undefined
  /**
   * What a scheduled job's run has delivered so far, shared by its calls. It sends each chat one message only; `delivered`
   * is the latest.
   */
  sharedState?:
    | { deliveryUsed: boolean; toldChats: string[]; delivered?: string; notice?: JobNotice }
    | undefined
}

/** As whom the runs of a bot's chat make their calls, and so do its jobs. */
export type CallerContext = Pick<ToolContext, 'workingFolder' | 'sshConnectionId'> & { bot: CallingBot }

export interface CallingBot {
  id: string
  name: string
  /** The bot's, with what its owner has put there for all of its chats. The chat's own is the working folder. */
  folder?: string | undefined
  /** The platform's own id of the chat. */
  chatId: string
  /** Who has written last. */
  senderId?: string | undefined
  /** The home folder of the machine, whose files have rules of their own. */
  home?: string | undefined
  /** As they are at the moment: the bot's owner may take them back while it works. */
  readonly permissions: PluginPermissions
  /** It only makes the `AGENTS.md` of the bot's folder, which instructs the agent in all chats, out of the other files there. */
  writesMemory?: boolean | undefined
}
