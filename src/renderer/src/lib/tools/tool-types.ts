/** What every tool is: what a model is offered, and what runs when it is called. */

import type { ChannelClient } from '#shared/channel/client.ts'
import type { PluginChat, PluginPermissions } from '#shared/services/bots.ts'
import type { JobNotice } from '#shared/services/jobs.ts'
import type { CallFailure, ReplacedText, ToolResultContent } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import type { AppSettings } from '../../stores/settings-store.ts'
import type { CallingRun } from '../agent/types.ts'

export interface ToolHandler {
  definition: ToolDefinition
  /**
   * Runs the tool. It checks the input itself, which is as the model gave it. A thrown error reaches the model as `error`.
   */
  execute(input: Record<string, unknown>, context: ToolContext): Promise<ToolResultContent | CallAnswer>
  /** Without it the tool never needs approval. */
  requiresApproval?(input: Record<string, unknown>, context: ToolContext): ApprovalNeed
  /** Whether the call may run at the same time as its neighbours. */
  beginsTogether?(input: Record<string, unknown>): boolean
  /** The path of the file that a call changes, if it changes nothing else. */
  changedFile?(input: Record<string, unknown>): unknown
  /** Where a call works, when not in the working folder. The user decides on that, too. */
  findFolder?(input: Record<string, unknown>, context: ToolContext): Promise<string | undefined>
  /** Tells the model how to give a long input in parts, when its answer was cut off within the call. */
  whenCutOff?: string

  /** The tool changes nothing but the conversation's own notes. While an agent plans, it has only such tools. */
  isReadOnly?: boolean
  /**
   * The tool needs somebody in front of the screen, to answer it or to look at what it shows. Scheduled jobs don't get it.
   */
  needsUser?: 'to answer' | 'to look'
  /**
   * Whether people of a bot's chat may have the tool called. Without a rule, they may if the bot is allowed to run commands.
   */
  forStrangers?: StrangersRule
  /** The tool acts on a messaging platform, through one of the user's bots. */
  ofBots?: boolean
  /** The tool brings what strangers may have written. */
  readsChat?: boolean
  /** The tool sends messages to people. */
  speaksInChat?: boolean
  /** The tool's description in a bot's chat. If this gives undefined, the tool is not offered there. */
  describeForChat?(bot: CallingBot): string | undefined
  /** The tool shows the user something, so an answer may end with its call, without a text. */
  answersUser?: boolean
  /** An agent leads its team with it. */
  leadsTeam?: boolean
  /**
   * Whether the members of a team have it, whatever their lead has. Without a rule, they have it if their lead does, unless
   * the user has to answer it.
   */
  forTeammates?: 'always' | 'never'
  /** Whether the settings switch the tool on. While this gives `false`, no model is offered it. */
  isOn?(settings: AppSettings): boolean
  /** The heading under which the tool is listed, a key of "tavrin:tools". Without one, it stands among the others. */
  group?: 'fileSystem' | 'search' | 'shell' | 'taskManagement'
}

/** What the model reads of a call, and why it has failed, if it has. */
export interface CallAnswer {
  content: ToolResultContent
  failure?: CallFailure | undefined
}

/**
 * Strangers are the people of a bot's chat, who may be anybody. "unasked": they may have it called whenever it needs no
 * approval in their chat; "never" hides the tool from them, too.
 */
export type StrangersRule =
  'always' | 'unasked' | 'never' | ((input: Record<string, unknown>, caller: CallerContext) => boolean)

/** What a call knows of its run. */
export interface ToolContext {
  sessionId?: string | undefined
  /** Relative paths begin here, and writing beyond it is asked about. */
  workingFolder?: string | undefined
  /** The server on which file and shell tools act. Absent on this machine. */
  sshConnectionId?: string | undefined
  /** The address of that server when the run began. A call that would go elsewhere fails. */
  serverAddress?: string | undefined
  signal: AbortSignal
  ipc: ChannelClient
  /** The tool_use block being run. */
  currentToolUseId?: string | undefined
  /** Asks the user whether the call may read the place to which a link leads. */
  askAboutPlace?(path: string): Promise<boolean>
  /** Keeps the text that the call has replaced in a file, for the user to see. */
  keepReplaced?(replaced: ReplacedText): void
  /**
   * Called once a call has brought words of strangers. For a sub-agent or teammate, the run that it works for is told as
   * well.
   */
  noteChat?(): void
  /** Whether any call has brought words of strangers so far. */
  holdsChat?(): boolean
  /** Shows something beside the run's conversation, as soon as that is on the screen. */
  showBeside?(show: () => void): void
  /** What the run that makes the call may do. Whoever works on its behalf may do no more. */
  caller?: CallingRun | undefined
  /** The teammate that makes the call; without one it is the session's own agent. */
  teammate?: { id: string; name: string } | undefined
  /** The sub-agent that makes the call, by the call that started it. */
  subAgent?: string | undefined

  /** The bot, if the run works for the people of its chat: they are outsiders, and what they may reach is limited. */
  bot?: CallingBot | undefined
  /** The bot's chat, if the run answers the bot's owner in the window. */
  chat?: PluginChat | undefined

  /** The name of the agent that carries out a scheduled job. */
  callerAgent?: string | undefined
  /** The scheduled job that the run carries out. */
  jobId?: string | undefined
  /** The chat to which a scheduled job's result goes, if any. */
  deliversTo?: PluginChat | undefined
  /**
   * What a scheduled job's run has delivered so far, shared by its calls. It sends each chat one message only; `delivered`
   * is the latest.
   */
  sharedState?:
    | { deliveryUsed: boolean; toldChats: string[]; delivered?: string; notice?: JobNotice }
    | undefined
}

/** What decides whether a call for a bot's chat is allowed, be it made by an answer or by a job. */
export type CallerContext = Pick<ToolContext, 'workingFolder' | 'sshConnectionId'> & { bot: CallingBot }

export interface CallingBot {
  id: string
  name: string
  /** The bot's folder, with files of its owner for all of its chats. The chat's own folder is the working folder. */
  folder?: string | undefined
  /** The platform's own id of the chat. */
  chatId: string
  /** The person who wrote the latest message. */
  senderId?: string | undefined
  /** The home folder of the machine, whose files have rules of their own. */
  home?: string | undefined
  /** Always the current permissions: the bot's owner may withdraw them while it works. */
  readonly permissions: PluginPermissions
  /**
   * The agent only updates the `AGENTS.md` of the bot's folder from the other files there. This file instructs the agent in
   * all chats.
   */
  writesMemory?: boolean | undefined
}
