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
  /** What the model is at work on. Some wishes hold for no longer. */
  question: string
  /** What is to be left out, to stand in each message, or to be no more than that, by its name. */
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

/** Whether something is different now. What its user has given and misses in the next request, he is told of. */
type Change = boolean | Extract<StreamEvent, { type: 'left_out' }>

/** Pictures come late, since many a model has the word in its name. */
const STEPS = [changeAnswers, leaveOutTools, lowerLimit, leaveOutField, leaveOutPictures, leaveOutOwn]

/** Some local servers take it for a failure of their own that a model sees nothing, or wants other turns. */
const REFUSED = [400, 404, 413, 415, 422, 500]

export function giveWay(refused: RefusedRequest, refusals: Refusals): Change {
  const { status = 0, message } = refused.failure
  // The page of a proxy names nothing.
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
    // In JSON, the name at the beginning of a line would have a letter before it.
    .replaceAll('\\n', '  ')
    .search(new RegExp(`(?<![a-z\\d_])${name.split(/[_.]/).join('[^a-z]?')}s?(?![a-z\\d_])`, 'i'))

/** A service does not know them, or it misses them where another model has answered: then each answer gets one. */
const OF_ANSWERS = ['reasoning_details', 'thought_signature', 'extra_content', 'reasoning_content', 'phase']

/** Nobody takes what another has sealed. */
const SEALED = ['signature', 'encrypted_content']
/** Something in these messages is meant, or does not go together with a field: the next question has others. */
const IN_MESSAGES = /\bItem '|\b(messages|input)([.[]|\\?['"], ?)\d/

/** The user and the model take turns, and calls have short names. */
export const STRICT_TURNS = 'strict turns'
/** A model that knows only these reads its instructions in the first message. */
export const USER_AND_MODEL = 'user and model'
/** As a key it stands in every message that a refusal repeats. */
const OF_ROLES = /\broles?\b(?!\\?['"]:)|developer instruction/i

function changeAnswers({ messages, failure }: RefusedRequest, { wishes, blocks }: Refusals): Change {
  const isNamed = (name: string) => placeOf(name, failure) >= 0
  const field = OF_ANSWERS.find((name) => isNamed(name) && wishes.get(name) !== 'in')
  if (field) wishes.set(field, wishes.has(field) ? 'in' : 'out')
  else if (['role', 'tool_call_id'].some(isNamed) && !wishes.has(STRICT_TURNS)) wishes.set(STRICT_TURNS, 'in')
  else if (OF_ROLES.test(failure.message) && !wishes.has(USER_AND_MODEL)) wishes.set(USER_AND_MODEL, 'in')
  else {
    // Some take no thoughts back at all.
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

/** Some name a tool by its place in the list, Google by that in a list within. */
const PLACE = /function_declarations\[(\d+)|\btools[.[](\d+)\b(?!\]\.function_declarations)/g
/** Of those who set a limit, hardly anybody takes fewer. */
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
/** In tokens: every model writes as much in one answer. */
const SMALLEST_LIMIT = 4096
/** What the conversation takes up, and what there is for it and the answer together. */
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

/** Without these there is no question, or its answer would not be what was asked for. */
const ESSENTIAL = ['model', 'messages', 'input', 'system', 'instructions', 'tools', 'stream']
/** Who has no right to read summaries of the thoughts may still have the model think. */
const SUMMARY = 'reasoning.summary'

/** Another value may be taken. */
const keyOf = (field: string, value: unknown) => `${field} ${JSON.stringify(value)}`

/** The first that is named. */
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

/** Some are refused by what they ask for. */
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

const PICTURES = /image|vision|multi-?modal|图[片像]/i

function leaveOutPictures({ messages, failure }: RefusedRequest, { blocks }: Refusals): Change {
  // What is more than a service takes at once is mostly theirs.
  const isMeant = failure.status === 413 || PICTURES.test(failure.message)
  return isMeant && leaveOutEarlier(messages, blocks)
}

/** Half of them, so that the latest stay, and the next ones do not change again what the service has in its cache. */
function leaveOutEarlier(messages: UnifiedMessage[], blocks: Refusals['blocks']): Change {
  const sent = findPictures(messages).filter((picture) => !blocks.has(picture))
  const left = sent.slice(0, Math.ceil(sent.length / 2))
  const latest = messages.flatMap(blocksOf).findLast(({ type }) => type === 'image')
  addAll(blocks, left)
  return left.some((picture) => picture === latest) ? { type: 'left_out', what: 'pictures' } : left.length > 0
}

/** For a conversation that is still too long. */
export function makeRoomOfPictures(messages: UnifiedMessage[], config: ProviderConfig): Change {
  const refusals = recallRefusals(config, messages)
  const change = leaveOutEarlier(messages, refusals.blocks)
  rememberRefusals(config, refusals)
  return change
}

/** What the application adds by itself, though not every gateway knows it, and some only say that a request is bad. */
const OWN = ['store', 'include']

function leaveOutOwn({ config, body, failure }: RefusedRequest, { wishes }: Refusals): Change {
  // Without "store", who knows it would keep a copy of the conversation.
  const isKnown = servesOpenAIModels(config.baseUrl || OPENAI.address)
  if (isKnown || findFailureKind(failure) !== 'requestRefused') return false
  const fields = OWN.filter((name) => name in body)
  for (const name of fields) wishes.set(keyOf(name, body[name]), 'out')
  return fields.length > 0
}
