/**
 * Some local servers insist on a conversation in which the user and the model take turns. One that was summed up
 * begins with several messages of the user, which from the first refusal on go out as one: no server minds that.
 */
let isRefused = false

export const refusesAdjacentTurns = () => isRefused

/** Answers whether the request may succeed with its turns joined, after it failed with them apart. */
export function refuseAdjacentTurns(failure: string): boolean {
  if (isRefused || !/roles? must alternate/i.test(failure)) return false
  isRefused = true
  return true
}
