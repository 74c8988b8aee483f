/** A conversation as the page keeps it and as `data.db` stores it. */
import type { FailureWords } from '#shared/answers.ts'

export interface UnifiedMessage {
  id: string
  role: 'user' | 'assistant' | 'system'
  content: string | ContentBlock[]
  createdAt: number
  /** On a question: the tokens of those of its answers that newer ones have replaced. */
  usage?: TokenUsage
  /**
   * Where a turn came from when the user did not just type it. "summary" stands for all that was said before it,
   * "chat_summary" only for what was said in a bot's chat. "bot" is a bot's chat, where anybody may write.
   */
  source?: 'team' | 'queued' | 'summary' | 'job' | 'bot' | 'chat_summary'
  /** Of an answer: the model that wrote it. */
  providerId?: string
  modelId?: string
  /**
   * "open": the answer is being written; when it is read so from the database or a file, it was interrupted. "replaced": the
   * user has reworded this message, or it answers one that he has reworded. No model reads it, and it goes with the next
   * answer that begins.
   */
  state?: 'open' | 'replaced'
}

/** Whether the message is the report of a team or a job, which the user neither wrote nor can reword. */
export const isReport = ({ source }: Pick<UnifiedMessage, 'source'>): boolean =>
  source === 'team' || source === 'job'

export type ContentBlock =
  | TextBlock
  | ThinkingBlock
  | ToolUseBlock
  | ToolResultBlock
  | ImageBlock
  | FailureBlock
  | CutOffBlock
  | ReminderBlock

export interface TextBlock extends Remark {
  type: 'text'
  text: string
  /** Some models mark what they say as a comment or as their answer, and want that back. */
  phase?: string
}

/** What a model says and thinks. */
interface Remark {
  /** Said behind a call in the same answer, when the call had no result yet. */
  isBeforeResult?: true
}

/** What the application tells the model, which alone gets to read it. */
export interface ReminderBlock {
  type: 'reminder'
  /** Empty until the message is sent. */
  text: string
  beside?: WrittenBeside | undefined
  /** Where the agent has worked on the message. */
  workedIn?: PlaceOfWork | undefined
  leftBehind?: LeftBehind | undefined
}

/** What was done for an earlier wording of a message, before its user changed it. */
export interface LeftBehind {
  /** Whole paths. */
  changedFiles: string[]
  /** Other tools that were called, such as those for commands: nobody knows what they have changed. */
  otherCalls: string[]
}

export interface PlaceOfWork {
  workingFolder?: string | undefined
  sshConnectionId?: string | undefined
}

/** What a message of the user means by "this text": the files that were open as it was written. */
export interface WrittenBeside {
  openFiles: string[]
  sshConnectionId?: string | undefined
}

export interface ThinkingBlock extends Remark {
  type: 'thinking'
  thinking: string
  startedAt?: number
  /** Absent while the model still thinks. */
  completedAt?: number
  /** What the provider wants back unread: a signature, or its reasoning in a form of its own. */
  encryptedContent?: string
  encryptedContentProvider?: EncryptedContentProvider
  /** The provider hides what was thought; the encrypted content is all there is. */
  isHidden?: boolean
}

/** Ends a thought: by the seal, a provider knows its own thought again, unless anything in it has changed. */
export type ThinkingSeal = Required<Pick<ThinkingBlock, 'encryptedContent' | 'encryptedContentProvider'>> &
  Pick<ThinkingBlock, 'isHidden'>

export type EncryptedContentProvider = 'anthropic' | 'openai-responses'

export interface ToolUseBlock {
  type: 'tool_use'
  id: string
  name: string
  input: Record<string, unknown>
  /** Fields that came with the call, which only the model that made it wants back. */
  attached?: Attached
  /**
   * Nothing has been done yet: the call arrives, waits for its turn or for the user. Calls of earlier versions lack this.
   */
  notBegun?: true
}

/** Fields of the call, and of the answer that it was a part of, as the service has named them. */
export interface Attached {
  call?: Record<string, unknown>
  answer?: Record<string, unknown>
}

export interface ToolResultBlock {
  type: 'tool_result'
  toolUseId: string
  content: ToolResultContent
  /** Missing in what early versions have stored, also of calls that have failed. */
  isError?: boolean
  failure?: CallFailure
  replaced?: ReplacedText
  /** The conversation had filled by then: models read only the beginning of the results before this one. */
  cutsEarlier?: true
}

/** Why a call has failed. The page makes a text in the user's language from `reason`; models read `error`. */
export interface CallFailure extends FailureWords {
  /** As models read it, or the beginning of that. */
  error: string
}

/** What stood in a file before the call wrote it anew. It is the user's, and no model reads it. */
export interface ReplacedText {
  /** Each place at which the texts differ, in order; none when the file was too long, or no text. */
  changes?: ReplacedLines[]
  /** How many more lines went than are kept. */
  missingLines?: number
  /** Early versions kept all between the first and the last difference: `start` and `end` are what was the same. */
  start?: number
  end?: number
  text?: string
}

/** These lines stood where the new text has `length` characters from `at` on. */
export interface ReplacedLines {
  at: number
  length: number
  text: string
}

export type ToolResultContent = string | (TextBlock | ImageBlock)[]

export interface ImageBlock {
  type: 'image'
  source: { type: 'base64'; mediaType: string; data: string } | { type?: 'url'; url: string }
}

/** Why an answer ended before its time, as the application has explained it to the user. No model gets to read it. */
export interface FailureBlock {
  type: 'failure'
  /** With a reason, `text` is only what else there is to say, or empty. */
  reason?: 'undelivered'
  text: string
}

/** Why an answer has ended before the model was done: its limit, or what the service does not let pass. */
export type CutOff = 'length' | 'filter'

/** Stands at the end of an answer that ended before its time. No model reads it. */
export interface CutOffBlock {
  type: 'cut_off'
  /**
   * Besides those of `CutOff`: "rounds", the run may take no more of them; "stopped", by its user; "message", it has made
   * way for a message that waited; "interrupted", the application ended meanwhile; "silent", the model had nothing to say
   * behind its steps. Behind an answer that was whole, "team" says that the team that went on was interrupted: by its user,
   * or by the end of the application.
   */
  reason: CutOff | 'rounds' | 'stopped' | 'message' | 'interrupted' | 'silent' | 'team'
  /** In the service's own words. */
  explanation?: string
}

export interface TokenUsage {
  /** Includes cached tokens, though some conversations of earlier versions count them separately. */
  inputTokens: number
  outputTokens: number
  cacheCreationTokens?: number
  cacheReadTokens?: number
  reasoningTokens?: number
  /** How much of the context window the last request filled. */
  contextTokens?: number
  requestTimings?: RequestTiming[]
  totalDurationMs?: number
}

export interface RequestTiming {
  totalMs: number
  /** Time to the first token. */
  ttftMs?: number
  /** Tokens per second, from the first token on. */
  tps?: number
}

/** The blocks of a message; one whose content is a plain text has none. */
export const blocksOf = ({ content }: Pick<UnifiedMessage, 'content'>): ContentBlock[] =>
  typeof content === 'string' ? [] : content

/** What was written, without thinking, tools, pictures and failures. */
export function textsOf(content: UnifiedMessage['content']): string[] {
  if (typeof content === 'string') return [content]
  return content.flatMap((block) => (block.type === 'text' ? [block.text] : []))
}

export const findPictures = (messages: UnifiedMessage[]): ImageBlock[] =>
  messages.flatMap(blocksOf).flatMap(picturesOf)

/** The pictures of a block, which may be a tool's result. */
export function picturesOf(block: ContentBlock): ImageBlock[] {
  if (block.type === 'image') return [block]
  if (block.type !== 'tool_result' || typeof block.content === 'string') return []
  return block.content.filter((part) => part.type === 'image')
}
