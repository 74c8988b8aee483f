/**
 * The diary of what went wrong: one JSON line for each event, one file for each day. Written synchronously, so
 * that the line is on disk before the host goes on or dies.
 */
import { appendFileSync, mkdirSync } from 'node:fs'
import { release } from 'node:os'
import { join } from 'node:path'
import { normalizeUnknown, truncatePayload } from './crash-payload.ts'
import { getDataDir, ONLY_FOR_THE_USER } from './data-directory.ts'
import { readVersion } from './installation.ts'

const versions = {
  desktop: getAppVersion(),
  node: process.versions.node,
  browser: 'none',
  v8: process.versions.v8,
}

export function getCrashLogDir(): string {
  return join(getDataDir(), 'logs')
}

/** Never throws: a full disk loses the entry and nothing else. */
export function recordCrash(event: string, payload?: unknown): void {
  try {
    mkdirSync(getCrashLogDir(), { recursive: true, mode: 0o700 })
    const timestamp = new Date().toISOString()
    const entry = {
      timestamp,
      event,
      pid: process.pid,
      ppid: process.ppid,
      appVersion: versions.desktop,
      platform: process.platform,
      osRelease: release(),
      versions,
      payload: truncatePayload(normalizeUnknown(payload)),
    }
    appendFileSync(
      join(getCrashLogDir(), `crash-${timestamp.slice(0, 10)}.log`),
      `${JSON.stringify(entry)}\n`,
      { mode: ONLY_FOR_THE_USER },
    )
  } catch (error) {
    console.error('[CrashLogger] Failed to write crash log:', error)
  }
}

/** Names the browser's version in later entries. It is known only once the browser has started. */
export function setBrowserVersion(version: string): void {
  versions.browser = version
}

/** Logs unhandled failures instead of ending the host, so that the other services go on. */
export function recordUnhandledFailures(): void {
  // Writing fails once nobody reads the output, as with a closed terminal. Telling that would write again, and so on without
  // end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined)
  process.on('uncaughtException', (error) => {
    console.error('[Main] Uncaught exception:', error)
    recordCrash('main_uncaught_exception', { error })
  })
  process.on('unhandledRejection', (reason) => {
    console.error('[Main] Unhandled rejection:', reason)
    recordCrash('main_unhandled_rejection', { reason })
  })
}

function getAppVersion(): string {
  try {
    return readVersion()
  } catch {
    return 'unknown'
  }
}
