/** How long a streamed request may keep its caller waiting. */
import type { StreamRequest } from '#shared/services/api-proxy.ts'

export interface TimeOuts {
  /** Runs until the answer begins, or a refusal has come whole, on the road by the system proxy. */
  connecting: RestartableTimer
  /** Runs from one piece of the answer to the next. */
  idle: RestartableTimer
  /** The direct road has a limit on the connection's silence instead, at any time. */
  silenceMs: number
  onSilence(): void
  /** What the request was given up for, if it was. */
  reason(): string | undefined
}

/** Gives the request up by aborting it. */
export function startTimeOuts(
  { requestId, useSystemProxy }: StreamRequest,
  abort: AbortController,
): TimeOuts {
  // On this road the variables have kept an older name.
  const prefix = useSystemProxy ? 'QUORVANE' : 'Zenthari'
  const connectionMs = readTimeoutFromEnv(`${prefix}_API_CONNECTION_TIMEOUT_MS`, 180_000)
  const idleMs = readTimeoutFromEnv(`${prefix}_API_IDLE_TIMEOUT_MS`, 300_000)

  let reason: string | undefined
  const giveUp = (kind: string, ms: number, message: string) => {
    if (abort.signal.aborted) return
    console.warn(`[API Proxy] ${kind} timeout (${ms}ms) for ${requestId}`)
    reason = message
    abort.abort()
  }
  const onSilence = () => giveUp('Connection', connectionMs, `Connection timeout (${connectionMs / 1000}s)`)

  return {
    connecting: createTimer(useSystemProxy ? connectionMs : 0, onSilence),
    idle: createTimer(idleMs, () =>
      giveUp('Idle', idleMs, `Stream idle timeout (${idleMs / 1000}s with no data)`),
    ),
    silenceMs: connectionMs,
    onSilence,
    reason: () => reason,
  }
}

/** Milliseconds; 0 stands for "no such time-out". */
function readTimeoutFromEnv(name: string, fallbackMs: number): number {
  const given = process.env[name]
  const ms = Math.floor(Number(given))
  return given && Number.isFinite(ms) && ms >= 0 ? ms : fallbackMs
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
