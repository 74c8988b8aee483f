import type { Failure } from './request-error.ts'

/**
 * Some servers are strict about how the turns of a conversation follow each other, and what they refuse once they would
 * refuse with every later message. From then on the conversations go out as the strictest want them: no server minds that.
 */
const RULES = {
  /**
   * The user and the model take turns. A conversation that was summed up begins with several messages of the user, and who
   * stops the agent and writes something else comes right behind a tool's result.
   */
  alternates: /roles? must alternate|unexpected role .?user.? after role .?tool/i,
  /** The calls of another server have longer ids, or other characters in them. */
  numbersCalls: /tool call id .*length of 9/is,
}

type Rule = keyof typeof RULES

const learned = new Set<Rule>()

export const hasLearned = (rule: Rule) => learned.has(rule)

/** Answers whether the request may succeed now, after it failed with its turns as they were. */
export function refuseTurns({ message }: Failure): boolean {
  const rule = (Object.keys(RULES) as Rule[]).find((name) => RULES[name].test(message))
  if (!rule || learned.has(rule)) return false
  learned.add(rule)
  return true
}
