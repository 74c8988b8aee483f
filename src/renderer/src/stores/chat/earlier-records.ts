/** What earlier versions have stored in another form. It is read here, where it comes from the database, and nowhere else. */
import type {
  CallFailure,
  ContentBlock,
  FailureBlock,
  ReminderBlock,
  ToolResultBlock,
  ToolResultContent,
  UnifiedMessage,
} from '../../base/api/messages.ts'
import { splitSubAgentHeader } from '../../base/api/sub-agent-header.ts'
import { cutText } from '../../base/cut-text.ts'
import { LONGEST_ERROR } from './call-endings.ts'

/** A conversation as this version would have stored it. */
export function readEarlierRecords(messages: UnifiedMessage[]): UnifiedMessage[] {
  /** The names of the tools, by the ids of their calls. */
  const names = new Map<string, string>()
  const read = (block: ContentBlock): ContentBlock => {
    switch (block.type) {
      case 'tool_use':
        names.set(block.id, block.name)
        return block
      case 'tool_result':
        return readResult(block, names.get(block.toolUseId))
      case 'failure':
        return readUndelivered(block)
      case 'reminder':
        return readReminder(block)
      default:
        return block
    }
  }
  return messages.map((message) => {
    const content = message.role === 'assistant' ? separateFailure(message.content) : message.content
    return { ...message, content: typeof content === 'string' ? content : content.map(read) }
  })
}

/** How earlier versions stored a failure: as a quotation in the text of the answer. */
const FAILURE_IN_TEXT = /^\n\n> \*\*Error:\*\* (.+)$/s

/**
 * Only a text that is nothing but such a quotation becomes a failure: where other words stand before it, the quotation may
 * be the model's own.
 */
function separateFailure(content: UnifiedMessage['content']): UnifiedMessage['content'] {
  const separate = (text: string): ContentBlock | undefined => {
    const failure = FAILURE_IN_TEXT.exec(text)?.[1]
    return failure ? { type: 'failure', text: failure } : undefined
  }
  if (typeof content !== 'string')
    return content.map((block) => (block.type === 'text' && separate(block.text)) || block)
  const failure = separate(content)
  return failure ? [failure] : content
}

/**
 * When a question was reworded, earlier versions noted which files the old answer had changed, but of its other calls only
 * that there were some.
 */
function readReminder(block: ReminderBlock): ReminderBlock {
  const { leftBehind } = block
  if (!leftBehind || leftBehind.otherCalls) return block
  const otherCalls = Object(leftBehind).hasDoneMore ? ['your commands and other tools'] : []
  return { ...block, leftBehind: { ...leftBehind, otherCalls } }
}

/**
 * How earlier versions said that an answer had not reached its chat: in the user's language, with the reason in brackets.
 */
const UNDELIVERED =
  /^(?:This answer has not reached the chat\.|此回复尚未送达聊天。|此回复未能发送到聊天。)(?: ?[(（](.*)[)）])?$/s

function readUndelivered(block: FailureBlock): FailureBlock {
  const found = block.reason ? undefined : UNDELIVERED.exec(block.text)
  return found ? { type: 'failure', reason: 'undelivered', text: found[1] ?? '' } : block
}

function readResult(block: ToolResultBlock, name = ''): ToolResultBlock {
  if (block.failure || block.isError === false) return block
  const failure = readEarlierFailure(name, block.content, block.isError)
  return failure ? { ...block, isError: true, failure } : block
}

/** The reasons of failed calls, by the words that were stored. The first match counts. */
const REASONS: [RegExp, string][] = [
  [/^(Permission denied by user|User denied permission)$/, 'denied'],
  [/^This bot's permissions do not allow it/, 'notPermitted'],
  [/^(Aborted$|Aborted by user$|Stopped by the user while it ran)/, 'stopped'],
  [/^Not run: the (work was ended|user has written)/, 'notBegun'],
  [/^Not run: the user stopped you/, 'notWhole'],
  [/^(Not run: the answer that called it broke off|Tool call stream ended)/, 'brokenOff'],
  [/^Interrupted, and nobody knows/, 'interrupted'],
  [/^This call was not run, because the answer ended/, 'cutOff'],
  [/^This call was not run, because its input is no JSON/, 'noJson'],
  [/is a binary file or a text in UTF-16\./, 'notText'],
  [/^Invalid regex pattern/, 'badPattern'],
  [/^(Search path does not exist|There is no such folder)/, 'noFolder'],
  [/^Task ".*" not found/, 'noTask'],
  [/^Job ".*" not found/, 'noJob'],
  [/^old_string not found|old_string.* not found in file/, 'noText'],
  [/exists already, and you have not read it/, 'notRead'],
  [/has changed since it was read/, 'CHANGED'],
  [/^The answer would have \d+ characters/, 'tooLong'],
  [/^No active team/, 'noTeam'],
  [/^Unknown tool/, 'noTool'],
  [/^Web search failed/, 'noSearch'],
]

/** Tools whose results once were plain sentences, with "success" in them when a file was changed. */
const FILE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'Delete']

/**
 * Finds the reason of a failed call that was stored with words alone. `error` holds these words if they were stored apart
 * from the output.
 */
export function readEarlierFailure(
  name: string,
  output: ToolResultContent | undefined,
  isError: boolean | undefined,
  error?: string,
): CallFailure | undefined {
  const { header, body: text } = splitSubAgentHeader(typeof output === 'string' ? output : '')
  const exitCode = name === 'Bash' && !error && /^\{"exitCode":(-?\d+)/.exec(text)?.[1]
  if (exitCode) return Number(exitCode) ? { reason: 'exitCode', error: `exit ${exitCode}` } : undefined
  const isRefusal = FILE_TOOLS.includes(name) && text !== '' && !text.includes('success')
  const said = error ?? readError(text) ?? (isError || isRefusal ? text : undefined)
  if (!said) return undefined
  const words = said.replace(/^Error: /, '')
  if (header !== undefined) return { reason: 'subAgent', error: words }
  const code = /^(?:[A-Z][\w ]* failed: )?(E[A-Z]{3,}):/.exec(words)?.[1]
  return {
    reason: REASONS.find(([known]) => known.test(words))?.[1] ?? code ?? 'other',
    error: cutText(said, LONGEST_ERROR),
  }
}

function readError(output: string): string | undefined {
  // Only a result that begins like an error is parsed, since others may be long.
  if (!/^\{\s*"(?:error|success)"/.test(output)) return undefined
  try {
    const { success, error } = JSON.parse(output)
    if (typeof error === 'string' && error) return error
    return success === false || error ? output : undefined
  } catch {
    return undefined
  }
}
