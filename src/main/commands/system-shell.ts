import { existsSync } from 'node:fs'
import { homedir, type } from 'node:os'
import { win32 } from 'node:path'
import type { SystemDescription } from '#shared/services/command-operations.ts'

/** Where Linux and macOS, the BSDs, and NixOS have it. */
const BASH = ['/bin/bash', '/usr/local/bin/bash', '/run/current-system/sw/bin/bash']

/** Runs every command line: bash, since agents write for it, or else what the system has. */
export const SYSTEM_SHELL =
  process.platform === 'win32' ? process.env.ComSpec || 'cmd.exe' : (BASH.find(existsSync) ?? '/bin/sh')

const SYSTEMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'macOS', win32: 'Windows' }

/** What agents have to know of cmd.exe when they write commands. What `start` leaves running is ended by nobody. */
const RULES =
  ' (a text of several lines goes into a file first; a server runs with `run_in_background`, not with `start`)'

export const describeSystem = (): SystemDescription => ({
  platform: SYSTEMS[process.platform] ?? type(),
  // `win32.basename` takes both kinds of separators.
  shell: win32.basename(SYSTEM_SHELL) + (process.platform === 'win32' ? RULES : ''),
  home: homedir(),
})
