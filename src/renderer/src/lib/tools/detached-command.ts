/**
 * What goes on in the background of a server. The host looks after such commands on its own machine only: there they see
 * to themselves, and the agent is told how to read and to end them.
 */

import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { CommandResult } from '#shared/services/command-operations.ts'

/** A command that sees to it by itself. */
export const isDetached = (command: string) => /\b(?:nohup|setsid)\b/.test(command)

/** What npm, pnpm and yarn say before a script begins: the script itself may still fail. */
const ANNOUNCEMENT = /^(?:> .*(?:\r?\n> .*)+|\$ .*|npm .*|yarn run .*|warning \S*package\.json: .*)$/gm
export const isAnnouncement = (output: string) => !output.replace(ANNOUNCEMENT, '').trim()

/** The same for the shell of a server. */
const LEAVE_ANNOUNCEMENT =
  "sed -e '/^> /{$!N;/\\n> /d;}' -e '/^[$] /d;/^npm /d;/^yarn run /d;/^warning [^ ]*package[.]json: /d;/^$/d'"

/**
 * Prints how it began, until it falls silent: by then a server has said where it listens, or why it cannot. What still
 * runs then is named behind, in the place of the errors. It has a process group of its own, by which all of it ends.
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
