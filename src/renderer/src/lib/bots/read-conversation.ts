/** What agents read of a bot's conversation: those who answer its chat, and those who answer its owner there. */
import {
  blocksOf,
  type ContentBlock,
  findPictures,
  type ImageBlock,
  textsOf,
  type UnifiedMessage,
} from '../../base/api/messages.ts'
import { reminderOf, withoutReminder } from '../../base/api/reminders.ts'
import { isQuestion, isToolResults } from '../../stores/chat/transcript.ts'
import { listInChat, type Work } from '../agent/side.ts'
import { FROM_CHAT } from './describe-chat.ts'
import { withoutOwnTags } from './outside-text.ts'

export function readForChat(messages: UnifiedMessage[], { asked }: Work): UnifiedMessage[] {
  const writesMemory = asked?.writesMemory
  const own = listInChat(messages)
  // An `AGENTS.md` instructs all later answers, so nothing that was said before gets into it.
  const from = writesMemory ? own.findLastIndex(isQuestion) : 0
  const said = keepLatestPictures(own.slice(from)).map(quoteAnswer).map(markSummary)
  return writesMemory ? said : goOn(said.map(tellTime), GO_ON)
}

/** Also used for a copy of a bot's conversation. */
export function readForOwner(messages: UnifiedMessage[], { session }: Work): UnifiedMessage[] {
  const read = (session.pluginId === undefined ? messages : keepLatestPictures(messages))
    .filter(({ source }) => source !== 'chat_summary')
    .map(quoteAnswer)
    .map(markForOwner)
  return read.at(-1)?.source === 'bot' ? goOn(read, ANSWER_OWNER) : read
}

/**
 * All pictures of one request together, in characters of base64. Hardly any service takes more, and a longer request holds
 * up the window, with the answers to all others.
 */
const MOST_OF_PICTURES = 20_000_000
const EARLIER_PICTURE = { type: 'text' as const, text: '[An earlier picture]' }

/** People of a chat send any number of pictures, or have the agent look at one again and again. */
function keepLatestPictures(messages: UnifiedMessage[]): UnifiedMessage[] {
  let left = MOST_OF_PICTURES
  const isTooMuch = ({ source }: ImageBlock) => {
    left -= source.type === 'base64' ? source.data.length : 0
    return left < 0
  }
  const earlier = new Set<ContentBlock>(findPictures(messages).toReversed().filter(isTooMuch))
  if (!earlier.size) return messages
  const name = <Part extends ContentBlock>(part: Part) => (earlier.has(part) ? EARLIER_PICTURE : part)
  const nameIn = (block: ContentBlock) =>
    block.type === 'tool_result' && typeof block.content !== 'string'
      ? { ...block, content: block.content.map(name) }
      : name(block)
  return messages.map((message) =>
    typeof message.content === 'string' ? message : { ...message, content: message.content.map(nameIn) },
  )
}

/** People of a chat have the agent write whatever they like. Later runs must not take that for a word of the application. */
function quoteAnswer(message: UnifiedMessage): UnifiedMessage {
  const { role, source, content } = message
  const isMeant = source === 'chat_summary' || (source === 'bot' && role === 'assistant')
  if (!isMeant || textsOf(content).every((text) => withoutOwnTags(text) === text)) return message
  if (typeof content === 'string') return { ...message, content: withoutOwnTags(content) }
  const quote = (block: ContentBlock) =>
    block.type === 'text' ? { ...block, text: withoutOwnTags(block.text) } : block
  return { ...message, content: content.map(quote) }
}

/**
 * Agents that answer the chat get only the chat's own summary, which stands for what was said there. It is marked like any
 * other summary.
 */
const markSummary = (message: UnifiedMessage): UnifiedMessage =>
  message.source === 'chat_summary' ? { ...message, source: 'summary' } : message

/** Asks for the rest of an answer that was cut off: no server takes a conversation that ends in the model's own words. */
function goOn(messages: UnifiedMessage[], content: string): UnifiedMessage[] {
  const last = messages.at(-1)
  const answer = messages.findLast(({ role }) => role === 'assistant')
  if (!last || !answer || !(last === answer || (isToolResults(last) && hasSaidMore(answer)))) return messages
  return [...messages, { ...last, id: `${last.id}-on`, role: 'user', content }]
}

/**
 * Whether the answer goes on behind the results of its calls. These stand behind the whole answer, also behind what it has
 * said to them.
 */
function hasSaidMore(answer: UnifiedMessage): boolean {
  const last = blocksOf(answer).findLast(({ type }) => type !== 'failure' && type !== 'cut_off')
  return last?.type === 'text' && !last.isBeforeResult && last.text.trim() !== ''
}

const GO_ON =
  '<system-reminder>\nGo on from there. What you have said stands in the chat.\n</system-reminder>'

const ANSWER_OWNER =
  '<system-reminder>\nThat was said in the chat. The last message of your user still waits for its answer: go on with it.\n</system-reminder>'

const TIME = new Intl.DateTimeFormat('en-GB', {
  ...{ weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' },
  ...{ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
})

/** Each message has its time, since an answer of last week still says "today". */
const tellTime = (message: UnifiedMessage) =>
  putBefore(message, `[${TIME.format(message.createdAt).replace(',', '')}]`)

const markForOwner = (message: UnifiedMessage) => putBefore(message, FROM_CHAT)

/**
 * Puts a text before a message that somebody has written in the chat. The reminder that the model got with the message stays
 * in front, as it was sent at first.
 */
function putBefore(message: UnifiedMessage, text: string): UnifiedMessage {
  if (message.source !== 'bot' || message.role !== 'user') return message
  const reminder = reminderOf(message)
  const { content } = withoutReminder(message)
  const own: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { ...message, content: [...(reminder ? [reminder] : []), { type: 'text', text }, ...own] }
}
