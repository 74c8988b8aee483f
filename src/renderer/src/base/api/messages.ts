/** A conversation as the page keeps it and as `data.db` stores it. */
import type { FailureWords } from '#shared/answers.ts'

export interface UnifiedMessage {
  id: string
  role: 'user' | 'assistant' | 'system'
  content: string | ContentBlock[]
  createdAt: number
  /** Of a question: what those answers have used that others have replaced. */
  usage?: TokenUsage
  /**
   * Where a turn came from when the user did not just type it. A summary stands for what was said before it, and one of a
   * chat for what was said there. "bot" is the chat of a bot, where anybody may write.
   */
  source?: 'team' | 'queued' | 'summary' | 'job' | 'bot' | 'chat_summary'
  /** Of an answer: the model that wrote it. */
  providerId?: string
  modelId?: string
  /**
   * "open": the answer is being written. One that is read so from the database or a file was interrupted. "replaced": the
   * user has put it in other words, or it answers what he has; it goes with the next answer that begins, and no model reads it.
   */
  state?: 'open' | 'replaced'
}

/** Reports of others, which the user neither wrote nor can word differently. */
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
  /** It was said behind the call before it and in the same answer, when that had no result yet. */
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

/** What was done for the first words of a message, which its user has put differently since. */
export interface LeftBehind {
  /** Whole paths. */
  changedFiles: string[]
  /** Commands and the like, in short: only whoever called them can tell what they have changed. */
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

/** What ends a thought: with it the provider knows its own again, unless anything in it has changed. */
export type ThinkingSeal = Required<Pick<ThinkingBlock, 'encryptedContent' | 'encryptedContentProvider'>> &
  Pick<ThinkingBlock, 'isHidden'>

export type EncryptedContentProvider = 'anthropic' | 'openai-responses'

export interface ToolUseBlock {
  type: 'tool_use'
  id: string
  name: string
  input: Record<string, unknown>
  /** What came with it, which only the model that made the call wants back. */
  attached?: Attached
  /** Nothing has been done yet: it arrives, waits for its turn or for the user. Calls from before do not say it. */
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
  /** The conversation had filled behind it: of the results before, models read only the beginning since. */
  cutsEarlier?: true
}

/** Why a call has failed, as whoever knows it has said. What there is to say in the user's language goes by the reason. */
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
  /** Where it has one, the text is what else there is to say, or nothing. */
  reason?: 'undelivered'
  text: string
}

/** Why an answer has ended before the model was done: its limit, or what the service does not let pass. */
export type CutOff = 'length' | 'filter'

/** Stands at the end of such an answer. No model reads it. */
export interface CutOffBlock {
  type: 'cut_off'
  /**
   * Also that the run may take no more rounds, that its user has stopped it, that it has made way for a message that waited,
   * that the application ended meanwhile, or that the model had nothing to say behind its steps. Behind an answer that was
   * whole, "team" says that the team that went on was interrupted: by its user, or by the end of the application.
   */
  reason: CutOff | 'rounds' | 'stopped' | 'message' | 'interrupted' | 'silent' | 'team'
  /** In the service's own words. */
  explanation?: string
}

export interface TokenUsage {
  /** With what came from the cache; conversations from before may have that beside it. */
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

/** A message that is a plain text has none. */
export const blocksOf = ({ content }: Pick<UnifiedMessage, 'content'>): ContentBlock[] =>
  typeof content === 'string' ? [] : content

/** What was written, without thinking, tools, pictures and failures. */
export function textsOf(content: UnifiedMessage['content']): string[] {
  if (typeof content === 'string') return [content]
  return content.flatMap((block) => (block.type === 'text' ? [block.text] : []))
}

export const findPictures = (messages: UnifiedMessage[]): ImageBlock[] =>
  messages.flatMap(blocksOf).flatMap(picturesOf)

/** Tools bring some too. */
export function picturesOf(block: ContentBlock): ImageBlock[] {
  if (block.type === 'image') return [block]
  if (block.type !== 'tool_result' || typeof block.content === 'string') return []
  return block.content.filter((part) => part.type === 'image')
}
