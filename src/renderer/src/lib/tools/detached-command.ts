/**
 * Commands in the background of a server. The host looks after such commands on its own machine only: on a server they run
 * by themselves, and the agent is told how to read their output and to end them.
 */

import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { CommandResult } from '#shared/services/command-operations.ts'

/** Whether a command puts itself into the background, by `nohup` or `setsid`. */
export const isDetached = (command: string) => /\b(?:nohup|setsid)\b/.test(command)

/** What npm, pnpm and yarn print before a script begins. It does not mean that the script has started well. */
const ANNOUNCEMENT = /^(?:> .*(?:\r?\n> .*)+|\$ .*|npm .*|yarn run .*|warning \S*package\.json: .*)$/gm
export const isAnnouncement = (output: string) => !output.replace(ANNOUNCEMENT, '').trim()

/** Removes these announcements by `sed`, for commands on a server. */
const LEAVE_ANNOUNCEMENT =
  "sed -e '/^> /{$!N;/\\n> /d;}' -e '/^[$] /d;/^npm /d;/^yarn run /d;/^warning [^ ]*package[.]json: /d;/^$/d'"

/**
 * Starts a command and prints its output until it falls silent: by then a server has said where it listens, or why it
 * cannot. If it still runs, its log and its process are named in the place of the errors. It has a process group of its own,
 * by which all of it ends.
 */
export const detach = (command: string): string => `
  set -m 2>/dev/null
  log=$(mktemp /tmp/zenthari-XXXXXX) || exit
  nohup "\${BASH:-sh}" -c ${quoteForShell(command)} >"$log" 2>&1 </dev/null &
  process=$!
  set +m
  sleep 0.2 2>/dev/null
  length=$(${LEAVE_ANNOUNCEMENT} "$log" | wc -c)
  for second in 1 2 3 4 5 6 7 8 9 10; do
    sleep 1
    kill -0 $process 2>/dev/null || break
    before=$length
    length=$(${LEAVE_ANNOUNCEMENT} "$log" | wc -c)
    [ "$length" -gt 0 ] && [ "$length" -eq "$before" ] && break
    [ "$length" -eq 0 ] && [ -s "$log" ] && [ $second -ge 5 ] && break
  done
  cat "$log"
  if kill -0 $process 2>/dev/null; then
    kill -0 -- -$process 2>/dev/null && process="-- -$process"
    echo "$log $process" >&2
  else
    rm "$log"
    wait $process
  fi`

export function tellDetached({ stderr, ...result }: CommandResult): object {
  const [, log, process] = stderr.match(/^(\/\S+) (.+)\n$/) ?? []
  if (!log) return { ...result, stderr }
  const note = `It goes on in the background of the server. What it prints is in ${log}; "kill ${process}" ends it.`
  return { stdout: result.stdout, note }
}
