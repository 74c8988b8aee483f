/** Gives back what the host no longer needs, as after some large files. Left alone, it would keep hundreds of megabytes. */
import { DatabaseSync } from 'node:sqlite'

/** The host has so much in daily use. */
const USUAL_BYTES = 130_000_000
/** It takes some milliseconds each time. */
const TRIM_EVERY_MS = 5000
/** A collection holds up everything for a moment. */
const COLLECT_EVERY = 6
/** Several large files at once leave copies faster than V8 would collect them. */
const MUCH_BYTES = 400_000_000
const MORE_BYTES = 50_000_000
const LOOK_EVERY_MS = 200

export function keepMemoryFree(): void {
  const { rss } = process.memoryUsage
  let rounds = 0
  setInterval(() => {
    if (rss() > USUAL_BYTES) trim()
    if (++rounds % COLLECT_EVERY === 0 && rss() > USUAL_BYTES) collect('last-resort')
  }, TRIM_EVERY_MS).unref()

  let kept = 0
  setInterval(() => {
    if (rss() > Math.max(MUCH_BYTES, kept + MORE_BYTES)) {
      collect()
      kept = rss()
    }
    kept = Math.min(kept, rss())
  }, LOOK_EVERY_MS).unref()
}

/**
 * V8 does it when something needs the room, and an idle host needs none. As its last resort it also gives back what it
 * keeps of ended threads, which takes three times as long.
 */
function collect(flavor: 'regular' | 'last-resort' = 'regular'): void {
  process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc')
  process.getBuiltinModule('node:vm').runInNewContext('gc')({ type: 'major', execution: 'sync', flavor })
  trim()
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
