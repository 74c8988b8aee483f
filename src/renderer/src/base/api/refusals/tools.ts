/**
 * Servers of others bring tools that a model's service does not take, for the form of what they want to be given or
 * because there are too many. One of them would refuse every conversation, also those that never use it.
 */
import type { ToolDefinition } from '../provider.ts'
import { isBadRequest } from '../request-error.ts'
import type { Lesson, Refusals, RefusedRequest } from './refusals.ts'

const TOO_MANY = /tools.{0,60}(too long|too many|at most|maximum|exceed).{0,80}?\b(\d+)\b/is
/** A tool may also be named in a refusal of something else. */
const ABOUT_FORM = /schema|propert|parameters/i
/** Some name it by its place in the list, Google by that in a list within. */
const PLACES = [/function_declarations\[(\d+)/, /\btools[.[](\d+)/]

export function refuseTools({ tools, body, failure }: RefusedRequest, refusals: Refusals): Lesson {
  const { message } = failure
  if (!isBadRequest(failure) || !body.tools) return false
  const offered = offeredTools(tools, refusals)
  const most = Number(TOO_MANY.exec(message)?.[2] ?? Infinity)
  if (most > 0 && most < offered.length) {
    refusals.mostTools = most
    return leftOut(offered.slice(most))
  }
  if (!ABOUT_FORM.test(message)) return false
  const place = PLACES.map((words) => words.exec(message)?.[1]).find(Boolean)
  const refused =
    offered.find(({ name }) => new RegExp(`['"\`]${name}['"\`]`).test(message)) ?? offered[Number(place)]
  if (!refused) return false
  refusals.tools.add(refused.name)
  return leftOut([refused])
}

const leftOut = (tools: ToolDefinition[]): Lesson => ({
  type: 'left_out',
  what: 'tools',
  names: tools.map(({ name }) => name),
})

export const offeredTools = (tools: ToolDefinition[], { tools: refused, mostTools }: Refusals) =>
  refused.size || mostTools < tools.length
    ? tools.filter(({ name }) => !refused.has(name)).slice(0, mostTools)
    : tools
