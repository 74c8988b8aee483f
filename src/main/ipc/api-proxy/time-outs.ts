/**
 * How long a streamed request may keep its caller waiting. A model on the user's own machine or network may need minutes to
 * read a long prompt, and has all the time that its user gives it, unless the variables say otherwise.
 */
import type { StreamRequest } from '#shared/services/api-proxy.ts'
import { isInternal } from '../../http/internal-address.ts'

export interface TimeOuts {
  /** Only for requests through the system proxy. Runs until the answer begins, or a refusal has come whole. */
  connecting: RestartableTimer
  /** Runs from the beginning of the answer to its first piece, and from one piece to the next. */
  idle: RestartableTimer
  /** For requests without the system proxy: how long the connection may be silent, at any time. */
  silenceMs: number
  onSilence(): void
  /** Why the request was given up, if it was. */
  reason(): string | undefined
}

/** Gives the request up by aborting it. */
export function startTimeOuts(
  { requestId, url, useSystemProxy }: Pick<StreamRequest, 'requestId' | 'url' | 'useSystemProxy'>,
  abort: AbortController,
): TimeOuts {
  let reason: string | undefined
  const limit = (kind: 'Connection' | 'Idle', fallbackMs: number, describe: (seconds: number) => string) => {
    // The variables for requests through the system proxy have kept an older name.
    const prefix = useSystemProxy ? 'QUORVANE' : 'Zenthari'
    const given = readTimeoutFromEnv(`${prefix}_API_${kind.toUpperCase()}_TIMEOUT_MS`)
    const ms = given ?? fallbackMs
    const giveUp = async () => {
      if (given === undefined && (await isInternal(new URL(url)))) return
      if (abort.signal.aborted) return
      console.warn(`[API Proxy] ${kind} timeout (${ms}ms) for ${requestId}`)
      reason = describe(ms / 1000)
      abort.abort()
    }
    return { ms, giveUp: () => void giveUp() }
  }
  const connection = limit('Connection', 180_000, (seconds) => `Connection timeout (${seconds}s)`)
  const idle = limit('Idle', 300_000, (seconds) => `Stream idle timeout (${seconds}s with no data)`)

  return {
    connecting: createTimer(useSystemProxy ? connection.ms : 0, connection.giveUp),
    idle: createTimer(idle.ms, idle.giveUp),
    silenceMs: useSystemProxy ? 0 : connection.ms,
    onSilence: connection.giveUp,
    reason: () => reason,
  }
}

/** Milliseconds; 0 stands for "no such time-out". */
function readTimeoutFromEnv(name: string): number | undefined {
  const given = process.env[name]
  const ms = Math.floor(Number(given))
  return given && Number.isFinite(ms) && ms >= 0 ? ms : undefined
}

interface RestartableTimer {
  restart(): void
  stop(): void
}

/** A longer time would make the runtime's timers fire at once. */
const LONGEST_MS = 2 ** 31 - 1

function createTimer(ms: number, onEnd: () => void): RestartableTimer {
  let timer: NodeJS.Timeout | undefined
  return {
    restart() {
      if (timer) timer.refresh()
      else if (ms > 0) timer = setTimeout(onEnd, Math.min(ms, LONGEST_MS))
    },
    stop() {
      clearTimeout(timer)
      timer = undefined
    },
  }
}
