/**
 * Loaded into the host before all else: sets its clock ahead by the milliseconds in the file that `CLOCK` names. Timers of
 * five seconds and more end when this clock has reached them, shorter ones take their time.
 */
import { readFileSync } from 'node:fs'

const LONG_MS = 5000
const RealDate = Date
const { setTimeout: wait, clearTimeout: stop, setInterval: repeat } = globalThis
const readAhead = () => Number(readFileSync(process.env.CLOCK ?? '', 'utf8'))
let ahead = readAhead()

globalThis.Date = class extends RealDate {
  constructor(...given: [] | [number]) {
    super(...(given.length ? given : ([RealDate.now() + ahead] as const)))
  }
  static override now = () => RealDate.now() + ahead
} as DateConstructor

const waiting = new Map<NodeJS.Timeout, { dueAt: number; run(): void }>()

globalThis.setTimeout = ((run: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) => {
  const timer = wait(() => {
    waiting.delete(timer)
    run(...given)
  }, ms)
  if (ms >= LONG_MS) waiting.set(timer, { dueAt: Date.now() + ms, run: () => run(...given) })
  return timer
}) as typeof setTimeout

globalThis.clearTimeout = (timer) => {
  waiting.delete(timer as NodeJS.Timeout)
  stop(timer)
}

repeat(() => {
  const now = readAhead()
  if (now === ahead) return
  ahead = now
  for (const [timer, { dueAt, run }] of [...waiting]) {
    if (dueAt > Date.now() || !waiting.has(timer)) continue
    clearTimeout(timer)
    run()
  }
}, 20).unref()
