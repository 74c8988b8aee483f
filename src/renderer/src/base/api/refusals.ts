/**
 * Services refuse what others take. Such a request is sent again without what the refusal names, be it a field, a tool or a
 * picture. Only names count: around them each service has its own words, in its own language. What has led to an answer
 * holds for that service and model until the next start.
 */
import { questionOf } from './context.ts'
import { findFailureKind, isByFilter } from './failure-kind.ts'
import { blocksOf, type ContentBlock, findPictures, type UnifiedMessage } from './messages.ts'
import { OPENAI, servesOpenAIModels } from './openai-api.ts'
import type { ProviderConfig, StreamEvent, ToolDefinition } from './provider.ts'
import { type Failure, isBadRequest } from './request-error.ts'
import { countOf, type JsonObject, objectOf } from './wire-json.ts'

export interface Refusals {
  /** The id of the task on which the model works. Some refusals count only for that task. */
  question: string
  /**
   * What the service wants, by the name of a field, a tool or a rule: "out" leaves it out, "in" adds or obeys it, and a
   * number is the most that the service takes.
   */
  wishes: Map<string, 'out' | 'in' | number>
  /** Pictures and thoughts that are left out. */
  blocks: Set<ContentBlock>
}

const memories = new Map<string, Pick<Refusals, 'wishes'> & { blocks: WeakSet<ContentBlock> }>()

function memoryOf({ baseUrl, model }: ProviderConfig) {
  const name = `${baseUrl} ${model}`
  const memory = memories.get(name) ?? { wishes: new Map(), blocks: new WeakSet() }
  memories.set(name, memory)
  return memory
}

export function recallRefusals(config: ProviderConfig, messages: UnifiedMessage[]): Refusals {
  const { wishes, blocks } = memoryOf(config)
  const left = [...findThoughts(messages), ...findPictures(messages)].filter((block) => blocks.has(block))
  return { question: questionOf(messages), wishes: new Map(wishes), blocks: new Set(left) }
}

export function rememberRefusals(config: ProviderConfig, { wishes, blocks }: Refusals): void {
  const memory = memoryOf(config)
  for (const [name, wish] of wishes) memory.wishes.set(name, wish)
  for (const block of blocks) memory.blocks.add(block)
}

interface RefusedRequest {
  messages: UnifiedMessage[]
  tools: ToolDefinition[]
  config: ProviderConfig
  body: JsonObject
  failure: Failure
}

/** Whether the next request will be different. An event tells the user what it leaves out of what he has given. */
type Change = boolean | Extract<StreamEvent, { type: 'left_out' }>

/**
 * What is tried after a refusal, in this order. Pictures come late: the refusal may only name a model that has "image" or
 * "vision" in its name.
 */
const STEPS = [changeAnswers, leaveOutTools, lowerLimit, leaveOutField, leaveOutPictures, leaveOutOwn]

/** Some local servers answer with the status 500 when a model sees no pictures, or wants the turns otherwise. */
const REFUSED = [400, 404, 413, 415, 422, 500]

export function giveWay(refused: RefusedRequest, refusals: Refusals): Change {
  const { status = 0, message } = refused.failure
  // An HTML page, such as that of a proxy, names nothing.
  if (!REFUSED.includes(status) || (status !== 413 && message.trimStart().startsWith('<'))) return false
  if (isByFilter(refused.failure)) return false
  for (const step of isBadRequest(refused.failure) ? STEPS : [changeAnswers, leaveOutPictures]) {
    const before = listWishes(refusals)
    const change = step(refused, refusals)
    // A step that only repeats its wish changes nothing in the request, and would repeat it for ever.
    if (change && listWishes(refusals) !== before) return change
  }
  return false
}

const listWishes = ({ wishes, blocks }: Refusals) => JSON.stringify([...wishes, blocks.size])

/**
 * Where the refusal names a field, or -1. Finds it also as "reasoningEffort" or "reasoning effort", and never as a part of a
 * longer name.
 */
const placeOf = (name: string, { message }: Failure): number =>
  message
    // In JSON, a line break ends in the letter "n", which would seem to be a part of the name behind it.
    .replaceAll('\\n', '  ')
    .search(new RegExp(`(?<![a-z\\d_])${name.split(/[_.]/).join('[^a-z]?')}s?(?![a-z\\d_])`, 'i'))

/**
 * Fields of answers that some services refuse, while others refuse answers of another model that lack them: then each answer
 * gets one.
 */
const OF_ANSWERS = ['reasoning_details', 'thought_signature', 'extra_content', 'reasoning_content', 'phase']

/** How refusals name sealed thoughts: no service takes those of another. */
const SEALED = ['signature', 'encrypted_content']
/**
 * The refusal is about something in these messages, alone or together with a field. The next question has other messages.
 */
const IN_MESSAGES = /\bItem '|\b(messages|input)([.[]|\\?['"], ?)\d/

/** The user and the model must take turns, and calls get short ids. */
export const STRICT_TURNS = 'strict turns'
/** The model knows only these two roles, and reads its instructions in the first message. */
export const USER_AND_MODEL = 'user and model'
/**
 * How refusals speak of roles. "role" as a key of JSON does not count, since it stands in every message that a refusal
 * repeats.
 */
const OF_ROLES = /\broles?\b(?!\\?['"]:)|developer instruction/i

function changeAnswers({ messages, failure }: RefusedRequest, { wishes, blocks }: Refusals): Change {
  const isNamed = (name: string) => placeOf(name, failure) >= 0
  const field = OF_ANSWERS.find((name) => isNamed(name) && wishes.get(name) !== 'in')
  if (field) wishes.set(field, wishes.has(field) ? 'in' : 'out')
  else if (['role', 'tool_call_id'].some(isNamed) && !wishes.has(STRICT_TURNS)) wishes.set(STRICT_TURNS, 'in')
  else if (OF_ROLES.test(failure.message) && !wishes.has(USER_AND_MODEL)) wishes.set(USER_AND_MODEL, 'in')
  else {
    // Some services take no thoughts back at all.
    const words = IN_MESSAGES.test(failure.message) ? [...SEALED, 'thinking', 'reasoning'] : SEALED
    return words.some(isNamed) && addAll(blocks, findThoughts(messages))
  }
  return true
}

const findThoughts = (messages: UnifiedMessage[]) =>
  messages.flatMap(blocksOf).filter(({ type }) => type === 'thinking')

function addAll(blocks: Set<ContentBlock>, added: ContentBlock[]): boolean {
  const before = blocks.size
  for (const block of added) blocks.add(block)
  return blocks.size > before
}

/**
 * Some services name a tool by its place in the list. Google's has a second list within the first, and names the place in
 * that.
 */
const PLACE = /function_declarations\[(\d+)|\btools[.[](\d+)\b(?!\]\.function_declarations)/g
/** Hardly any service that has a limit takes fewer tools. */
const MOST_TOOLS = 128

function leaveOutTools({ tools, failure }: RefusedRequest, refusals: Refusals): Change {
  const { wishes } = refusals
  const offered = offeredTools(tools, refusals)
  const places = [...failure.message.matchAll(PLACE)].map(([, inner, outer]) => Number(inner ?? outer))
  const named = offered.filter(
    ({ name }, place) => places.includes(place) || new RegExp(`['"\`]${name}['"\`]`).test(failure.message),
  )
  const tooMany = !named.length && placeOf('tools', failure) >= 0 ? offered.slice(MOST_TOOLS) : []
  for (const { name } of named) wishes.set(name, 'out')
  if (tooMany.length) wishes.set('tools', MOST_TOOLS)
  const names = [...named, ...tooMany].map(({ name }) => name)
  return names.length > 0 && { type: 'left_out', what: 'tools', names }
}

export const offeredTools = (tools: ToolDefinition[], { wishes }: Refusals): ToolDefinition[] =>
  tools.filter(({ name }) => !wishes.has(name)).slice(0, countOf(wishes.get('tools')) || undefined)

const LIMIT = 'max_tokens'
/** In tokens: every model can write as much in one answer. */
const SMALLEST_LIMIT = 4096
/** How refusals name the room that the conversation takes up, and the room for it and the answer together. */
const ROOMS = [
  /(?<filled>\d+) \+ \d+ > (?<room>\d+)/,
  /context length is (?<room>\d+).*?(?<filled>\d+) (in the messages|input tokens)/s,
]

/** Anthropic's format wants to be told how much a model may write, and often only its server knows how much it can. */
function lowerLimit({ config, body, failure }: RefusedRequest, { question, wishes }: Refusals): Change {
  const asked = countOf(body[LIMIT])
  if (config.type !== 'anthropic' || findField(LIMIT, asked, failure) < 0) return false
  const message = failure.message.replace(/(\d),(?=\d{3}\b)/g, '$1')
  const { filled, room } = ROOMS.map((words) => words.exec(message)?.groups).find(Boolean) ?? {}
  const named = [...message.matchAll(/\d+/g)].map(Number).filter((number) => number < asked)
  const limit = room ? Number(room) - Number(filled) : Math.max(...named, SMALLEST_LIMIT)
  if (limit >= asked || limit < SMALLEST_LIMIT) return false
  wishes.set(room ? `${question} ${LIMIT}` : LIMIT, limit)
  return true
}

export const limitAnswer = (asked: number, { question, wishes }: Refusals): number =>
  Math.min(asked, ...[LIMIT, `${question} ${LIMIT}`].map((name) => countOf(wishes.get(name)) || Infinity))

/** These are never left out: there would be no question, or its answer would not be what was asked for. */
const ESSENTIAL = ['model', 'messages', 'input', 'system', 'instructions', 'tools', 'stream']
/**
 * Left out without the rest of `reasoning`: whoever may not read summaries of the thoughts may still have the model think.
 */
const SUMMARY = 'reasoning.summary'

/** A refusal counts only for the field with this value, since the service may take another value. */
const keyOf = (field: string, value: unknown) => `${field} ${JSON.stringify(value)}`

/** Leaves out the first field that the refusal names. */
function leaveOutField({ config, body, failure }: RefusedRequest, { question, wishes }: Refusals): Change {
  if (placeOf(SUMMARY, failure) >= 0 && objectOf(body.reasoning).summary) {
    wishes.set(SUMMARY, 'out')
    return true
  }
  const [first] = Object.entries(body)
    .filter(([name]) => !ESSENTIAL.includes(name) && !(config.type === 'anthropic' && name === LIMIT))
    .map(([name, value]) => ({ name, value, place: findField(name, value, failure) }))
    .filter(({ place }) => place >= 0)
    .toSorted((one, other) => one.place - other.place)
  if (!first) return false
  const key = keyOf(first.name, first.value)
  const isForNow = IN_MESSAGES.test(failure.message)
  wishes.set(isForNow ? `${question} ${key}` : key, 'out')
  const isMissed = config.thinkingEnabled && !isForNow && /thinking|reasoning/.test(first.name)
  return isMissed ? { type: 'left_out', what: 'thinking' } : true
}

/** Some refusals name the value in place of the field. */
function findField(name: string, value: unknown, failure: Failure): number {
  const asked = name === 'include' ? 'encrypted_content' : countOf(value) > 255 ? String(value) : name
  return Math.max(placeOf(name, failure), placeOf(asked, failure))
}

export function withoutRefused(body: JsonObject, { question, wishes }: Refusals): JsonObject {
  const { summary, ...reasoning } = objectOf(body.reasoning)
  // When the service refused `reasoning`, the summary was left out already, so the values are compared without it.
  const asked = summary && wishes.has(SUMMARY) ? { ...body, reasoning } : body
  const isRefused = (key: string) => wishes.has(key) || wishes.has(`${question} ${key}`)
  const kept = Object.entries(asked).filter(
    ([name, value]) => ESSENTIAL.includes(name) || !isRefused(keyOf(name, value)),
  )
  return Object.fromEntries(kept)
}

/** Two services only say that the messages hold something else than text. */
const PICTURES =
  /image|vision|multi-?modal|图[片像]|Unexpected item type in content|messages\.content\.type 参数非法/i

function leaveOutPictures({ messages, failure }: RefusedRequest, { blocks }: Refusals): Change {
  // When a request is too large for a service, that is mostly due to its pictures.
  const isMeant = failure.status === 413 || PICTURES.test(failure.message)
  return isMeant && leaveOutEarlier(messages, blocks)
}

/**
 * Leaves out the earlier half of the pictures at once, and not one with each new picture: each change costs what the service
 * has in its cache.
 */
function leaveOutEarlier(messages: UnifiedMessage[], blocks: Refusals['blocks']): Change {
  const sent = findPictures(messages).filter((picture) => !blocks.has(picture))
  const left = sent.slice(0, Math.ceil(sent.length / 2))
  const latest = messages.flatMap(blocksOf).findLast(({ type }) => type === 'image')
  addAll(blocks, left)
  return left.some((picture) => picture === latest) ? { type: 'left_out', what: 'pictures' } : left.length > 0
}

/** Leaves out earlier pictures of a conversation that is still too long. */
export function makeRoomOfPictures(messages: UnifiedMessage[], config: ProviderConfig): Change {
  const refusals = recallRefusals(config, messages)
  const change = leaveOutEarlier(messages, refusals.blocks)
  rememberRefusals(config, refusals)
  return change
}

/** What the application adds by itself, though not every gateway knows it, and some only say that a request is bad. */
const OWN = ['store', 'include']

function leaveOutOwn({ config, body, failure }: RefusedRequest, { wishes }: Refusals): Change {
  // A service that knows "store" would keep a copy of the conversation without it.
  const isKnown = servesOpenAIModels(config.baseUrl || OPENAI.address)
  if (isKnown || findFailureKind(failure) !== 'requestRefused') return false
  const fields = OWN.filter((name) => name in body)
  for (const name of fields) wishes.set(keyOf(name, body[name]), 'out')
  return fields.length > 0
}
