/**
 * Each service knows other fields, and each model other settings: some take no temperature but their own, or cannot be told
 * to think. What was refused by its name is not sent to them again.
 */
import { isBadRequest } from '../request-error.ts'
import { type JsonObject, objectOf } from '../wire-json.ts'
import type { Lesson, Refusals, RefusedRequest } from './refusals.ts'

/** Many services call each refusal "invalid" beside what they say of it. */
const KIND = /"(type|status)"\s*:\s*"[^"]*"/g
const UNWANTED =
  /unsupported|unknown|unrecogni[sz]ed|unexpected|deprecated|forbidden|invalid|cannot find|not.{0,30}(support|permit|allow|recogni[sz]e)|only .{0,40}allowed/is

/** Without these there is no question, or its answer would not be what was asked for. */
const ESSENTIAL = new Set([
  'model',
  'messages',
  'input',
  'system',
  'instructions',
  'tools',
  'stream',
  'max_tokens',
])
/** Fields of messages, which the formats leave out themselves. */
const OF_MESSAGES = ['reasoning_content', 'reasoning_details', 'extra_content', 'phase']
/** Who has no right to read summaries of the thoughts may still have the model think. */
const PARTS = ['reasoning.summary']
/** Some are refused by what they ask for. */
const OTHER_NAMES: Record<string, string> = { include: 'encrypted_content' }

export function refuseFields({ body, failure }: RefusedRequest, { fields }: Refusals): Lesson {
  const message = failure.message.replace(KIND, '')
  if (!isBadRequest(failure) || !UNWANTED.test(message)) return false
  const sent = Object.keys(body).filter((name) => !ESSENTIAL.has(name))
  const field = [...OF_MESSAGES, ...PARTS, ...sent].find(
    (name) => !fields.has(name) && [name, OTHER_NAMES[name]].some((word) => word && names(message, word)),
  )
  if (!field) return false
  fields.add(field)
  return switchesThinkingOn(field, body) ? { type: 'left_out', what: 'thinking' } : true
}

/** They may stand in any sentence. */
const USUAL_WORDS = ['include', 'store']

/** Also written as "reasoningEffort" or "reasoning effort", and never as a part of a longer name. */
function names(message: string, field: string): boolean {
  if (USUAL_WORDS.includes(field)) return new RegExp(`['"\`.[]${field}['"\`.\\]]`).test(message)
  return new RegExp(`(?<![a-z_])${field.split(/[_.]/).join('[^a-z]?')}(?![a-z_])`, 'i').test(message)
}

const IS_OFF = /disabled|false|"none"|"minimal"/

const switchesThinkingOn = (field: string, body: JsonObject) =>
  /thinking|reasoning/.test(field) && field in body && !IS_OFF.test(JSON.stringify(body[field]))

export function withoutRefused(body: JsonObject, { fields }: Refusals): JsonObject {
  if (!fields.size) return body
  const kept = Object.entries(body).filter(([name]) => !fields.has(name))
  return Object.fromEntries(
    kept.map(([name, value]) => {
      const parts = Object.entries(objectOf(value)).filter(([part]) => !fields.has(`${name}.${part}`))
      return [name, parts.length < Object.keys(objectOf(value)).length ? Object.fromEntries(parts) : value]
    }),
  )
}
