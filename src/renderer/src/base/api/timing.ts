import type { RequestTiming } from './messages.ts'

/** The clock of one request, from the moment it was asked for. */
export interface RequestClock {
  /** Only the first call counts. */
  sawToken(): void
  read(outputTokens: number): RequestTiming
}

/** `performance.now()` goes on evenly when the machine's clock is set. */
const now = () => Math.round(performance.now())

export function startClock(): RequestClock {
  const startedAt = now()
  let firstTokenAt: number | undefined
  return {
    sawToken() {
      firstTokenAt ??= now()
    },
    read(outputTokens) {
      const readAt = now()
      return {
        totalMs: readAt - startedAt,
        ...(firstTokenAt !== undefined && { ttftMs: firstTokenAt - startedAt }),
        ...withTps(computeTps(outputTokens, firstTokenAt, readAt)),
      }
    },
  }
}

const withTps = (tps: number | undefined) => (tps === undefined ? {} : { tps })

/** Tokens per second, from the first token on. */
export function computeTps(
  outputTokens: number,
  firstTokenAt: number | undefined,
  completedAt: number,
): number | undefined {
  const seconds = firstTokenAt === undefined ? 0 : (completedAt - firstTokenAt) / 1000
  return outputTokens > 0 && seconds > 0 ? outputTokens / seconds : undefined
}
