/** How much memory a host takes and how long it takes to answer, and what was under way at its worst. */
import { readFileSync } from 'node:fs'
import { performance } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Application } from './application.ts'

const BETWEEN_MS = 50

interface Worst {
  most: number
  /** What the host was doing at that moment. */
  during: string[]
}

export interface HostWatch {
  /** In MB. */
  memory: Worst
  /** In milliseconds. */
  answer: Worst
  /** Remembers `what` the host is doing until `work` has ended, to name it beside the worst figures. */
  during<Value>(what: string, work: Promise<Value>): Promise<Value>
  /** All that is under way now. */
  listAll(): string[]
  stop(): Promise<void>
}

/** In MB, as the system counts it. */
export const memoryOf = ({ process: { pid } }: Application): number =>
  Number(readFileSync(`/proc/${pid}/status`, 'utf8').match(/VmRSS:\s+(\d+)/)?.[1] ?? 0) / 1024

export function watchHost(app: Application): HostWatch {
  const underWay = new Set<{ what: string }>()
  const listAll = () => [...underWay].map(({ what }) => what)
  const memory: Worst = { most: 0, during: [] }
  const answer: Worst = { most: 0, during: [] }
  const note = (worst: Worst, value: number, before: string[] = []) => {
    if (value <= worst.most) return
    worst.most = value
    worst.during = [...new Set([...before, ...listAll()])]
  }
  /** Milliseconds that do not count as the host's: the test itself was busy, or the host waited for a processor. */
  const readOthers = () => {
    const [, waited] = readFileSync(`/proc/${app.process.pid}/schedstat`, 'utf8').split(' ')
    return performance.eventLoopUtilization().active + Number(waited) / 1e6
  }

  const timer = setInterval(() => note(memory, memoryOf(app)), BETWEEN_MS)
  let isWatching = true
  const ask = async () => {
    while (isWatching) {
      const [started, others, before] = [performance.now(), readOthers(), listAll()]
      await app.invoke('AppInfo.ping')
      note(answer, performance.now() - started - (readOthers() - others), before)
      await sleep(BETWEEN_MS)
    }
  }
  const asking = ask()
  // A host that has ended fails its own test, not this watch.
  asking.catch(() => undefined)
  app.process.once('exit', () => clearInterval(timer))
  return {
    memory,
    answer,
    async during(what, work) {
      const entry = { what }
      underWay.add(entry)
      try {
        return await work
      } finally {
        underWay.delete(entry)
      }
    },
    listAll,
    async stop() {
      isWatching = false
      clearInterval(timer)
      await asking
    },
  }
}
