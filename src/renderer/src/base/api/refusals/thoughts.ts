/** What servers say against the reasoning in a conversation, or against its absence, and what they get from then on. */
import { questionOf } from '../context.ts'
import { blocksOf, type UnifiedMessage } from '../messages.ts'
import { isBadRequest } from '../request-error.ts'
import type { Need, Refusals, RefusedRequest } from './refusals.ts'

const ABOUT_THOUGHTS =
  /signature|(thinking|reasoning).{0,3} (blocks?|items?)|encrypted.content.{1,80}(verif|decrypt)/is

const NEEDS: [Need, RegExp][] = [
  /** Gemini takes back no call without the signature of the thought behind it, each service in a field of its own. */
  ['reasoningDetails', /reasoning.details.*missing a thought_signature/is],
  ['signatures', /missing a thought_signature/i],
  /**
   * Some models want a thought before everything that was answered, though another model may have answered it, or they
   * themselves without a thought.
   */
  ['thoughts', /reasoning_content\W.{0,60}(missing|must be passed)|missing\W+reasoning_content/is],
]

/** Claude goes on from a tool's result only with its own thoughts about the call, or without thinking at all. */
const MISSES_THOUGHT = /expected .{0,3}thinking/i

export const mayThink = (messages: UnifiedMessage[], { questions }: Refusals): boolean =>
  !questions.get(questionOf(messages))?.mayNotThink

/** Answers whether the request may succeed with other reasoning in these messages, or without, after it failed. */
export function refuseThoughts(refused: RefusedRequest, refusals: Refusals): boolean {
  const { messages, failure } = refused
  const { message } = failure
  if (!isBadRequest(failure)) return false
  const need = NEEDS.find(([, words]) => words.test(message))?.[0]
  if (need) {
    const isNew = !refusals.needs.has(need)
    refusals.needs.add(need)
    return isNew
  }
  if (MISSES_THOUGHT.test(message)) {
    const question = questionOf(messages)
    const mayHelp = mayThink(messages, refusals)
    refusals.questions.set(question, { ...refusals.questions.get(question), mayNotThink: true })
    return mayHelp
  }
  return ABOUT_THOUGHTS.test(message) && leaveThoughtsOut(refused, refusals)
}

/** Where nothing else was named, they are the likeliest reason. */
export const suspectThoughts = (refused: RefusedRequest, refusals: Refusals): boolean =>
  isBadRequest(refused.failure) &&
  /thinking|reasoning|encrypted/i.test(refused.failure.message) &&
  leaveThoughtsOut(refused, refusals)

function leaveThoughtsOut({ messages }: RefusedRequest, { blocks }: Refusals): boolean {
  const thoughts = messages
    .flatMap(blocksOf)
    .filter((block) => block.type === 'thinking' && !blocks.has(block))
  for (const thought of thoughts) blocks.add(thought)
  return thoughts.length > 0
}
