/**
 * Bots in the chats of messaging platforms, which their owner and models know as plugins. Each chat has a conversation of
 * its own. The host connects the bots, finds the conversation of each message and delivers the answers; the page answers.
 */
import type { Done, Failed, OrFailed } from '../answers.ts'
import type { RecordPatch } from '../record-patch.ts'
import type { MessageRow, SessionRow } from '../stored-records.ts'

export interface PluginHost extends FeishuActions {
  listProviders(): PluginProviderDescriptor[]
  /** With their keys. Of each platform there is at least one. */
  listPlugins(): PluginInstance[]
  /** Those that were ever listed, without their keys: a locked storage has nothing to do with it. */
  readPlugins(): PluginInstance[]
  addPlugin(plugin: PluginInstance): Done | Failed
  /**
   * Blanks around what was pasted are left out, and "~" is the home folder. A running bot goes on with the name and the
   * `config` that it was started with. Answers it without its keys, before any message that comes from then on.
   */
  updatePlugin(args: { id: string; patch: PluginPatch }): OrFailed<{ plugin: PluginInstance }>
  /** Stops it, and takes its conversations along. */
  removePlugin(id: string): Done | Failed

  /**
   * Answers once it runs or has been refused. One whose platform cannot be reached is started all the same: its status
   * is "connecting" until it has got through. A running one starts anew.
   */
  startPlugin(id: string): Done | Failed
  stopPlugin(id: string): Done
  getStatus(id: string): PluginState
  /** Of all bots that were ever started. */
  getStatuses(): PluginState[]

  /**
   * Fails when the bot does not run, and when the platform refuses. What is sent to one chat arrives in the order of the
   * requests, in as many messages as the platform needs for it; while there is no connection it waits, unless the request
   * is cancelled. After a failure nothing more of it is sent. With `waitsForStart`, it waits for a bot that is about to
   * start with the application. `fromChat`: the people of a chat have it sent. No channel publishes it then, and only with
   * `waitsForStart` it waits for a connection.
   */
  execPlugin(
    args: {
      pluginId: string
      kept?: KeptMessage
      waitsForStart?: boolean
      fromChat?: boolean
    } & PluginAction,
  ): PluginSent | PluginGroupMessage[] | PluginGroup[]

  /** Opens a message that grows with its answer: one at a time in each chat. */
  startStream(args: PluginChat & { initialContent?: string; messageId?: string }): {
    ok: boolean
    supportsStreaming?: boolean
    error?: string
  }
  /** With all that there is of the answer by now. The latest one shows, twice a second at most. */
  updateStream(args: PluginChat & { content: string }): { ok: boolean }
  /** Waits like `execPlugin`, and sends the answer in messages where it does not fit into the one that has grown. */
  finishStream(args: PluginChat & { content: string; kept?: KeptMessage }): { ok: boolean; error?: string }

  /** The latest first, like the next one. */
  listSessions(pluginId: string): SessionRow[]
  listAllSessions(): SessionRow[]
  /**
   * The latest 50 with words in them, or `limit`, in the order in which they were written; `offset` leaves out as many of
   * the latest. With `chatOnly` neither what the owner has written in the window, nor the answers to it.
   */
  listSessionMessages(args: {
    sessionId: string
    limit?: number
    offset?: number
    chatOnly?: boolean
  }): Pick<MessageRow, 'id' | 'role' | 'content' | 'created_at' | 'source'>[]
  /** By its key, such as "plugin:BOT:chat:CHAT". */
  findSessionByChat(externalChatId: string): SessionRow | null
  /** Both end the answer that is under way there. */
  clearSessionMessages(args: { sessionId: string }): { deleted: number }
  deleteSession(args: { sessionId: string }): { ok: true }
  /** To a `stopAnswers`: all that the answers had to store has been sent. */
  answersStopped(args: { requestId: string }): void
  /** The messages of these tasks are in their conversation. */
  tasksTaken(args: { taskIds: string[] }): void
  /** Nobody waits for an answer to them any more. */
  tasksDone(args: { taskIds: string[] }): void

  /** What somebody has said, for the `audio` of a task. */
  downloadVoice(
    args: InBot & { messageId: string; fileKey: string },
  ): OrFailed<{ base64: string; mediaType: string }>
}

export interface StoppedAnswers {
  pluginId: string
  sessionId?: string | undefined
  byChat?: boolean | undefined
}

export interface PluginEvents {
  /** Each change of a bot's status, or of the reason for it. */
  pluginEvent: PluginState
  /**
   * Somebody has written to a bot that answers. Comes once for each message, in the order of its chat; the conversation
   * is stored by then, the message is not. When the page or the application ends before it is answered, it comes again.
   */
  autoReplyTask: PluginSessionTask
  /**
   * The answers of this conversation, or of all those of the bot, end, and with them the tasks that wait. What the host does
   * next waits for `answersStopped`, or two seconds. Whatever has grown of them in a chat says that it was interrupted.
   * `byChat`: its people have ended them, and what the bot's owner does in the conversation goes on.
   */
  stopAnswers: { requestId: string } & StoppedAnswers
  /** Its platform has taken a `KeptMessage`, or has refused it for this reason. */
  messageTaken: { sessionId: string; messageId: string; reason?: string | undefined }
  /** Its platform had taken it, and has not delivered it. `messageId` is that of its `PluginSent`. */
  messageLost: { messageId: string; reason: string }
}

/** It stays on the disk until it is there: when the application ends meanwhile, it is sent with the bot's next start. */
export interface KeptMessage {
  /** What it answers. Nobody waits for another answer to these. */
  taskIds?: string[]
  /** The message of a conversation that says the same. */
  sessionId?: string | undefined
  messageId?: string | undefined
}

/** The platforms that a bot can be on. What each of them needs elsewhere, such as a mark or a text, is missed by the compiler. */
export type PluginPlatform = 'feishu' | 'dingtalk' | 'wecom' | 'telegram' | 'discord' | 'whatsapp'

export interface PluginProviderDescriptor {
  type: `${PluginPlatform}-bot`
  displayName: string
  description: string
  icon: PluginPlatform
  /** Under which heading it is listed. */
  group: 'china' | 'international'
  /** A message there can grow with its answer. */
  canStream: boolean
  /** It shows Markdown as it is meant, and not as it was typed. */
  drawsMarkdown: boolean
  builtin: boolean
  tools: string[]
  configSchema: PluginConfigField[]
}

export interface PluginConfigField {
  key: string
  /** The key of its text. */
  label: string
  type: 'text' | 'secret'
  required: boolean
  placeholder?: string
}

export interface PluginInstance {
  id: string
  /** That of its platform. The file may name one that is not known here. */
  type: string
  name: string
  enabled: boolean
  /** The first one of its platform, which cannot be removed. */
  builtin?: boolean
  userSystemPrompt: string
  /** What the platform's `configSchema` asks for. */
  config: Record<string, string>
  createdAt: number
  /** Off is only what is false here. */
  tools?: Record<string, boolean>
  /** Without them the user's current choice answers. */
  providerId?: string | null
  model?: string | null
  /** Without them all three are on. */
  features?: PluginFeatures
  /** Without them nothing is allowed. */
  permissions?: PluginPermissions
  /**
   * Of earlier versions, in which all chats worked in the bot's folder: people there have had files made or changed in it. Only
   * its owner may have an `AGENTS.md` made out of what lies there, since it instructs the agent in all chats.
   */
  hasChatFiles?: boolean
}

export type PluginPatch = RecordPatch<PluginInstance>

export interface PluginFeatures {
  autoReply: boolean
  streamingReply: boolean
  autoStart: boolean
}

/** What whoever writes in a chat may have the bot's agent do beyond the bot's own folder. */
export interface PluginPermissions {
  allowReadHome: boolean
  readablePathPrefixes: string[]
  allowShell: boolean
  allowWriteOutside: boolean
  allowSubAgents: boolean
}

export interface PluginState {
  pluginId: string
  /**
   * - connecting: it was started and has no connection, or none any more. It tries again by itself until it is stopped.
   * - error: it has ended, since only its owner can help.
   */
  status: 'stopped' | 'connecting' | 'running' | 'error'
  /** Its kind, for the words in which the window tells it. */
  problem?:
    | 'missing'
    | 'refused'
    | 'badRelay'
    | 'noRelay'
    | 'lost'
    | 'cutOff'
    | 'busy'
    | 'asleep'
    | 'withoutRelay'
    | 'noCards'
    | 'unknownAddress'
    | 'undelivered'
    | undefined
  /** Of the two just named: what is wrong, in one sentence. One that runs has it when it cannot do all that it should. */
  reason?: string | undefined
}

export interface PluginChat {
  pluginId: string
  /** The platform's own id. */
  chatId: string
}

export type PluginAction =
  | { action: 'sendMessage'; params: { chatId: string; content: string } }
  /** Only to a message that the bot has got since it was started. */
  | { action: 'replyMessage'; params: { messageId: string; content: string } }
  /** Both fail where the platform tells bots of no earlier messages, or of no chats. */
  | { action: 'getGroupMessages'; params: { chatId: string; count?: number } }
  | { action: 'listGroups'; params?: Record<string, never> }

/** Of several messages, the last one. Empty where the platform gives them none. */
export interface PluginSent {
  messageId: string
}

export interface PluginGroupMessage {
  id: string
  senderId: string
  senderName: string
  chatId: string
  content: string
  /** In milliseconds. */
  timestamp: number
  /** As the platform gave it. */
  raw: unknown
}

export interface PluginGroup {
  id: string
  name: string
  memberCount?: number | undefined
  raw: unknown
}

export interface PluginSessionTask extends PluginChat {
  taskId: string
  /** The conversation of the chat. */
  sessionId: string
  pluginType: string
  chatName?: string | undefined
  chatType?: 'p2p' | 'group' | undefined
  senderId?: string | undefined
  senderName?: string | undefined
  messageId: string
  /** Never empty. */
  content: string
  /** The message to which it is an answer, where the platform tells that. */
  repliesTo?: PluginQuote | undefined
  images?: PluginImage[] | undefined
  /** Still to be fetched, with `downloadVoice`. The `content` has a `VOICE_NOTE` in its place. */
  audio?: PluginAudio | undefined
  /** Where its agent works. It is there. */
  workingFolder: string
  supportsStreaming: boolean
  /** The `content` is the application's own request for an `AGENTS.md`, which this answer alone may write. Nothing of the chat comes with it. */
  isInit?: boolean | undefined
  receivedAt: number
  /** Its message is in the conversation, and the answer to it was cut off. */
  isStored?: boolean | undefined
  /** It has waited for too long, or several pages have ended with it: whoever wrote it is asked to write again. */
  isOver?: boolean | undefined
}

export interface PluginQuote {
  /** Empty where the platform tells none. */
  senderName: string
  /** The bot itself has written it. */
  isOwn: boolean
  /** Its pictures stand among those of the answer. */
  content: string
}

export interface PluginImage {
  base64: string
  mediaType: string
}

export interface PluginAudio {
  fileKey: string
  fileName?: string | undefined
  mediaType?: string | undefined
  durationMs?: number | undefined
}

/** What only Feishu offers. All of them answer their failures; what is sent joins the order of its chat. */
interface FeishuActions {
  /**
   * The file of an absolute path, or behind a web address. `fromChat` takes only what is open to everybody, since
   * no outsider may see more through the bot, and waits neither for a connection nor long for the file.
   */
  sendFeishuImage(args: PluginChat & { filePath: string; fromChat?: boolean }): OrFailed<FeishuSent>
  sendFeishuFile(
    args: PluginChat & { filePath: string; fileType?: string; fromChat?: boolean },
  ): OrFailed<FeishuSent>
  sendFeishuMention(
    args: PluginChat & { userIds?: string[]; atAll?: boolean; text?: string },
  ): OrFailed<FeishuSent>
  listFeishuChatMembers(
    args: PluginChat & { pageToken?: string; pageSize?: number; memberIdType?: string },
  ): OrFailed<{ items: unknown[]; page_token?: string | undefined; has_more?: boolean | undefined }>
  sendFeishuUrgent(
    args: InBot & { messageId: string; userIds: string[]; urgentTypes: string[] },
  ): OrFailed<{ ok: true }>
  downloadFeishuResource(
    args: InBot & { messageId: string; fileKey: string; type?: 'image' | 'file'; mediaType?: string },
  ): OrFailed<{ ok: true; base64: string; mediaType: string }>

  listFeishuBitableApps(args: InBot): FeishuData
  listFeishuBitableTables(args: InBot & { appToken: string }): FeishuData
  listFeishuBitableFields(args: InTable): FeishuData
  getFeishuBitableRecords(
    args: InTable & { filter?: string; pageSize?: number; pageToken?: string },
  ): FeishuData
  createFeishuBitableRecords(args: InTable & { records: unknown[] }): FeishuData
  updateFeishuBitableRecords(args: InTable & { records: unknown[] }): FeishuData
  deleteFeishuBitableRecords(args: InTable & { recordIds: string[] }): FeishuData
}

type InBot = Pick<PluginChat, 'pluginId'>
type InTable = InBot & { appToken: string; tableId: string }
type FeishuSent = { ok: true; messageId: string }
/** The platform's own answer. */
type FeishuData = OrFailed<{ ok: true; data: unknown }>
