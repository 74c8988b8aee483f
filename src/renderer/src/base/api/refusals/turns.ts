/** Some servers are strict about how the turns of a conversation follow each other, and about what names its calls. */
import type { Need, Refusals, RefusedRequest } from './refusals.ts'

const RULES: Partial<Record<Need, RegExp>> = {
  /**
   * The user and the model take turns. A conversation that was summed up begins with several messages of the user, and who
   * stops the agent and writes something else comes right behind a tool's result.
   */
  alternatingTurns: /roles? must alternate|unexpected role .?user.? after role .?tool/i,
  /** The calls of another server have longer ids, or other characters in them. */
  shortCallIds: /tool call id .*length of 9/is,
}

/** Answers whether the request may succeed now, after it failed with its turns as they were. */
export function learnTurns({ failure }: RefusedRequest, { needs }: Refusals): boolean {
  const need = (Object.keys(RULES) as Need[]).find((name) => RULES[name]?.test(failure.message))
  if (!need || needs.has(need)) return false
  needs.add(need)
  return true
}
