/** Milliseconds; 0 stands for "no such time-out". */
export function readTimeoutFromEnv(name: string, fallbackMs: number): number {
  const given = process.env[name]
  const ms = Math.floor(Number(given))
  return given && Number.isFinite(ms) && ms >= 0 ? ms : fallbackMs
}

/** A longer time would make the runtime's timers fire at once. */
const LONGEST_MS = 2 ** 31 - 1

export interface RestartableTimer {
  restart(): void
  stop(): void
}

export function createTimer(ms: number, onEnd: () => void): RestartableTimer {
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
