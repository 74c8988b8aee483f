/** Gives back what the host no longer needs, as after some large files. Left alone, it would keep hundreds of megabytes. */
import { DatabaseSync } from 'node:sqlite'

/** It takes some milliseconds each time. */
const TRIM_EVERY_MS = 5000
/** The host has so much in daily use. */
const USUAL_BYTES = 130_000_000
/** A collection holds up everything for a moment. */
const COLLECT_EVERY = 6

export function keepMemoryFree(): void {
  const hasTooMuch = () => process.memoryUsage.rss() > USUAL_BYTES
  let rounds = 0
  setInterval(() => {
    if (hasTooMuch()) trim()
    if (++rounds % COLLECT_EVERY || !hasTooMuch()) return
    collectGarbage()
    trim()
  }, TRIM_EVERY_MS).unref()
}

/** V8 collects when something needs the room, and an idle host needs none. */
function collectGarbage(): void {
  process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc')
  process.getBuiltinModule('node:vm').runInNewContext('gc')()
}

/**
 * The C library of Linux keeps what lies free between pieces in use until its `malloc_trim` is called. Node calls no
 * functions of libraries, but SQLite does: it takes this one for the beginning of an extension.
 */
function trim(): void {
  if (process.platform !== 'linux') return
  const database = new DatabaseSync(':memory:', { allowExtension: true })
  try {
    database.loadExtension('libc.so.6', 'malloc_trim')
  } catch {
    // It answers 1 for what it has given back, which SQLite takes for a failure. Other C libraries have no such function.
  } finally {
    database.close()
  }
}
