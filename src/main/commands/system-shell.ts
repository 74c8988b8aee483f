import { type } from 'node:os'
import { win32 } from 'node:path'
import type { SystemDescription } from '#shared/services/command-operations.ts'

/** What every command line is given to. On many systems it refuses what only bash understands. */
export const SYSTEM_SHELL = process.platform === 'win32' ? process.env.ComSpec || 'cmd.exe' : '/bin/sh'

const SYSTEMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'macOS', win32: 'Windows' }

export const describeSystem = (): SystemDescription => ({
  platform: SYSTEMS[process.platform] ?? type(),
  // It takes both kinds of separators.
  shell: win32.basename(SYSTEM_SHELL),
})
