/**
 * How much a model may write in one answer is often known to its server alone, which refuses a request that asks for more.
 * From then on it is asked for what it has named, or for nothing where the format allows that.
 */
import type { UnifiedMessage } from './messages.ts'
import type { ProviderConfig } from './provider.ts'
import type { RequestBody } from './request-body.ts'
import { type Failure, isBadRequest } from './request-error.ts'
import { countOf } from './wire-json.ts'

const ofModels = new Map<unknown, number>()
/** A long conversation leaves less room, until it is shortened. */
const ofConversations = new WeakMap<UnifiedMessage[], number>()

/** Undefined as long as nothing was refused. */
export const findRefusedLimit = (messages: UnifiedMessage[], { model }: ProviderConfig): number | undefined =>
  ofConversations.get(messages) ?? ofModels.get(model)

const FIELD = /^max_(completion_|output_)?tokens$/
const ABOUT_LIMIT = /^(?!.*greater than).*(max_\w*tokens|completion tokens|in the completion)/is
const SUM = /(\d+) \+ \d+ > (\d+)/
const NUMBER = /\d{1,3}(?:,\d{3})+(?!\d)|\d+/g
/** Every model writes as much. */
const SMALLEST_LIMIT = 4096

/** Answers whether the request may succeed with another limit or without any, after it failed with its own. */
export function refuseLimit(messages: UnifiedMessage[], body: RequestBody, failure: Failure): boolean {
  const reason = failure.message
  if (!isBadRequest(failure) || !ABOUT_LIMIT.test(reason)) return false
  const { model, ...fields } = body.value
  const asked = countOf(Object.entries(fields).find(([name]) => FIELD.test(name))?.[1])
  const [, filled, room] = SUM.exec(reason) ?? []
  if (room) {
    const left = Number(room) - Number(filled)
    // With less, the conversation is what is too long.
    if (left < SMALLEST_LIMIT || left >= asked) return false
    ofConversations.set(messages, left)
    return true
  }
  const named = [...reason.matchAll(NUMBER)].map(([number]) => Number(number.replaceAll(',', '')))
  const limit = Math.max(...named.filter((number) => number >= 256 && number < asked), 0) || SMALLEST_LIMIT
  const isNew = asked > 0 && limit < (ofModels.get(model) ?? Infinity)
  if (isNew) ofModels.set(model, limit)
  return isNew
}
