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
  /**
   * Without their keys, so that it works while the protected storage is locked. Built-in bots are missing until
   * `listPlugins` was asked once.
   */
  readPlugins(): PluginInstance[]
  addPlugin(plugin: PluginInstance): Done | Failed
  /**
   * Blanks around what was pasted are left out, and "~" is the home folder. A running bot goes on with the name and the
   * `config` that it was started with. Answers the bot without its keys, before any message that comes from then on.
   */
  updatePlugin(args: { id: string; patch: PluginPatch }): OrFailed<{ plugin: PluginInstance }>
  /** Stops the bot and deletes its conversations. */
  removePlugin(id: string): Done | Failed

  /**
   * Answers once the bot runs or was refused. A bot whose platform cannot be reached is started all the same: its status is
   * "connecting" until it has got through. A running bot starts anew.
   */
  startPlugin(id: string): Done | Failed
  stopPlugin(id: string): Done
  getStatus(id: string): PluginState
  /** Of all bots that were ever started. */
  getStatuses(): PluginState[]

  /**
   * Fails when the bot does not run, and when the platform refuses. What is sent to one chat arrives in the order of the
   * requests, in as many messages as the platform needs for it; after a failure the rest is not sent. Without a connection
   * it waits, unless the request is cancelled. With `waitsForStart`, it also waits for a bot that is about to start with the
   * application. `fromChat` says that the people of a chat have asked for it: it is then published in no channel, and waits
   * for a connection only with `waitsForStart`.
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
  /** `content` is all that there is of the answer by now. The chat shows the latest state, twice a second at most. */
  updateStream(args: PluginChat & { content: string }): { ok: boolean }
  /** Waits like `execPlugin`, and sends the answer in messages where it does not fit into the one that has grown. */
  finishStream(args: PluginChat & { content: string; kept?: KeptMessage }): { ok: boolean; error?: string }

  /** The latest first, as in `listAllSessions`. */
  listSessions(pluginId: string): SessionRow[]
  listAllSessions(): SessionRow[]
  /**
   * The latest 50 messages with words in them, or `limit`, in the order in which they were written; `offset` leaves out as
   * many of the latest. With `chatOnly`, what the owner has written in the window is missing, and so are the answers to it.
   */
  listSessionMessages(args: {
    sessionId: string
    limit?: number
    offset?: number
    chatOnly?: boolean
  }): Pick<MessageRow, 'id' | 'role' | 'content' | 'created_at' | 'source'>[]
  /** By its key, such as "plugin:BOT:chat:CHAT". */
  findSessionByChat(externalChatId: string): SessionRow | null
  /** Ends the answer that is under way in the conversation, as `deleteSession` does. */
  clearSessionMessages(args: { sessionId: string }): { deleted: number }
  deleteSession(args: { sessionId: string }): { ok: true }
  /** The page's answer to `stopAnswers`: all that the stopped answers had to store has been sent. */
  answersStopped(args: { requestId: string }): void
  /** Tells the host that the messages of these tasks are stored in their conversation. */
  tasksTaken(args: { taskIds: string[] }): void
  /** Tells the host that nobody waits for an answer to these tasks any more. */
  tasksDone(args: { taskIds: string[] }): void

  /** Fetches the voice message that a task names in its `audio`. */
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
   * Ends the answers in this conversation, or without a `sessionId` all answers of the bot, and with them the tasks that
   * wait. The host goes on after `answersStopped`, or after two seconds. An answer of which a chat shows a part already says
   * there that it was interrupted. With `byChat`, the people of the chat have ended the answers, and what the bot's owner
   * does in the conversation goes on.
   */
  stopAnswers: { requestId: string } & StoppedAnswers
  /** The bot's platform has taken a `KeptMessage`, or has refused it for this reason. */
  messageTaken: { sessionId: string; messageId: string; reason?: string | undefined }
  /** The bot's platform had taken a message, but did not deliver it. `messageId` is that of its `PluginSent`. */
  messageLost: { messageId: string; reason: string }
}

/**
 * A message that stays on the disk until it has arrived: when the application ends before, it is sent with the bot's next
 * start.
 */
export interface KeptMessage {
  /** The tasks that this message answers: nobody waits for another answer to them. */
  taskIds?: string[]
  /** The conversation, and the message in it, that hold the same text. */
  sessionId?: string | undefined
  messageId?: string | undefined
}

/** The platforms that a bot can be on. The compiler names what else a new one needs, such as a mark and a text. */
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
  /** The key of the text that names the field. */
  label: string
  type: 'text' | 'secret'
  required: boolean
  placeholder?: string
}

export interface PluginInstance {
  id: string
  /** The `type` of its platform's descriptor. The file may name one that is not known here. */
  type: string
  name: string
  enabled: boolean
  /** The first one of its platform, which cannot be removed. */
  builtin?: boolean
  userSystemPrompt: string
  /** What the platform's `configSchema` asks for. */
  config: Record<string, string>
  createdAt: number
  /** Only a tool that is false here is off. */
  tools?: Record<string, boolean>
  /** Without these two, the model that the user has currently chosen answers. */
  providerId?: string | null
  model?: string | null
  /** Without this field, all three features are on. */
  features?: PluginFeatures
  /** Without them nothing is allowed. */
  permissions?: PluginPermissions
  /**
   * Set for bots of earlier versions, in which all chats worked in the bot's folder: people there have had files made or
   * changed in it. Only its owner may have an `AGENTS.md` made out of what lies there, since it instructs the agent in all
   * chats.
   */
  hasChatFiles?: boolean
}

export type PluginPatch = RecordPatch<PluginInstance>

export interface PluginFeatures {
  autoReply: boolean
  streamingReply: boolean
  autoStart: boolean
}

/** What the people of a chat may have the bot's agent do beyond the bot's own folder. */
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
  /** The kind of problem, for which the window has its own words. */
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
  /**
   * What is wrong, in one sentence, while the status is "connecting" or "error". A running bot has a reason when it cannot
   * do all that it should.
   */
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
  /** Like `listGroups`, fails where the platform tells bots nothing of this kind. */
  | { action: 'getGroupMessages'; params: { chatId: string; count?: number } }
  | { action: 'listGroups'; params?: Record<string, never> }

/** Where a text needed several messages, `messageId` is that of the last one. It is empty where the platform gives none. */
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
  /** Where its agent works. The folder exists. */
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
  /** The pictures of the quoted message stand among the task's own `images`. */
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

/**
 * What only Feishu offers. Failures are answered and not thrown, and what is sent to one chat arrives in the order of the
 * requests.
 */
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
