import type { RequestTiming, TokenUsage } from '../../base/api/messages.ts'
import { contextTokensOf, mergeUsage } from './usage.ts'

/** Counts what the requests of a run use, and how long they take; `show` gets the sum after each. */
export function countUsage(show: (usage: TokenUsage) => void) {
  const startedAt = performance.now()
  const timings: RequestTiming[] = []
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }

  const set = (next: TokenUsage) => {
    usage = next
    show(usage)
  }
  const countDuration = () => Math.round(performance.now() - startedAt)

  return {
    /** Adds what somebody who works for the run has used, such as a sub-agent. */
    add: (added: TokenUsage) => set(mergeUsage(usage, added)),
    addRequest(used: TokenUsage | undefined, timing: RequestTiming): void {
      timings.push(timing)
      const sum = used ? { ...mergeUsage(usage, used), contextTokens: contextTokensOf(used) } : usage
      set({ ...sum, requestTimings: [...timings], totalDurationMs: countDuration() })
    },
    end(): void {
      if (timings.length) set({ ...usage, totalDurationMs: countDuration() })
    },
  }
}
