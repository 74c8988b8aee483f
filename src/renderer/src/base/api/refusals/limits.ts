/**
 * How much a model may write in one answer is often known to its server alone, which refuses a request that asks for more.
 * From then on it is asked for what it has named, or for nothing where the format allows that.
 */
import { questionOf } from '../context.ts'
import type { UnifiedMessage } from '../messages.ts'
import { isBadRequest } from '../request-error.ts'
import { countOf } from '../wire-json.ts'
import type { Refusals, RefusedRequest } from './refusals.ts'

/** Undefined as long as nothing was refused. */
export function findRefusedLimit(messages: UnifiedMessage[], refusals: Refusals): number | undefined {
  const { longestAnswer = Infinity } = refusals.questions.get(questionOf(messages)) ?? {}
  const limit = Math.min(longestAnswer, refusals.longestAnswer)
  return limit === Infinity ? undefined : limit
}

const FIELD = /^max_(completion_|output_)?tokens$/
const ABOUT_LIMIT = /^(?!.*greater than).*(max_\w*tokens|completion tokens|in the completion)/is
/** What the conversation takes up, and what there is for it and the answer together. */
const ROOMS = [
  /(?<filled>\d+) \+ \d+ > (?<room>\d+)/,
  /context length is (?<room>\d+).*?(?<filled>\d+) (in the messages|input tokens)/s,
]
const NUMBER = /\d{1,3}(?:,\d{3})+(?!\d)|\d+/g
/** Every model writes as much. */
const SMALLEST_LIMIT = 4096

/** Answers whether the request may succeed with another limit or without any, after it failed with its own. */
export function refuseLimit({ messages, body, failure }: RefusedRequest, refusals: Refusals): boolean {
  const reason = failure.message
  if (!isBadRequest(failure) || !ABOUT_LIMIT.test(reason)) return false
  const asked = countOf(Object.entries(body).find(([name]) => FIELD.test(name))?.[1])
  const { filled, room } = ROOMS.map((words) => words.exec(reason)?.groups).find(Boolean) ?? {}
  // A limit beyond all that there is fits no conversation.
  if (room && asked < Number(room)) {
    const left = Number(room) - Number(filled)
    // With less, the conversation is what is too long.
    if (left < SMALLEST_LIMIT || left >= asked) return false
    const question = questionOf(messages)
    refusals.questions.set(question, { ...refusals.questions.get(question), longestAnswer: left })
    return true
  }
  const named = [...reason.matchAll(NUMBER)].map(([number]) => Number(number.replaceAll(',', '')))
  const limit = Math.max(...named.filter((number) => number >= 256 && number < asked), 0) || SMALLEST_LIMIT
  const isNew = asked > 0 && limit < refusals.longestAnswer
  if (isNew) refusals.longestAnswer = limit
  return isNew
}
