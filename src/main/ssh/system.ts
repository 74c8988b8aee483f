/** What commands find on a server, asked once for each line. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { SystemDescription } from '#shared/services/command-operations.ts'
import { oncePerLine } from './once-per-line.ts'
import type { Server } from './server.ts'
import { startScript } from './start-script.ts'

export interface ServerSystem extends SystemDescription {
  /** `PATH` and `LANG` as the user's own shell sets them: without these, commands find neither nvm nor Homebrew. */
  env: Record<string, string>
  shellPath: string
  /** Whether its `grep` knows the expressions that agents write. */
  hasPerlGrep: boolean
}

/** How long to wait for the answers: a start file of the shell may itself ask a question that nobody answers. */
const LIMIT_MS = 5000
/** The answers are short, but the user's own files may print anything at the start of the shell. */
const MOST_TEXT = 1_000_000
const SYSTEMS: Record<string, string> = { Darwin: 'macOS' }

/** The user's own shell comes last, since it may take its time to start. */
const QUESTIONS = `
  echo "system $(uname -s)"
  echo "bash $(command -v bash)"
  echo "grep $(echo 1 | grep -P '\\d')"
  [ "$(LC_ALL=C.UTF-8 locale charmap 2>/dev/null)" = UTF-8 ] && echo "env LANG=C.UTF-8"
  "$SHELL" -ilc 'echo; env | grep "^PATH=\\|^LANG=" | sed "s/^/env /"' </dev/null 2>/dev/null`

export const findSystem = oncePerLine(ask)

async function ask(server: Server): Promise<ServerSystem> {
  const home = server.disk().then((disk) => disk.find('~'))
  home.catch(() => undefined)
  const { child, ended, end } = await startScript(server, QUESTIONS)
  let text = ''
  child.stderr?.resume()
  child.stdout?.on('data', (piece: string) => {
    if (text.length < MOST_TEXT) text += piece
  })
  await Promise.race([ended, sleep(LIMIT_MS)])
  if (child.exitCode === null) await end(0)
  const find = (name: string) => text.match(new RegExp(`^${name} (.+)`, 'm'))?.[1] ?? ''
  const system = find('system')
  const shellPath = find('bash') || '/bin/sh'
  return {
    platform: SYSTEMS[system] ?? system,
    shell: shellPath.slice(shellPath.lastIndexOf('/') + 1),
    home: await home,
    shellPath,
    hasPerlGrep: find('grep') === '1',
    env: Object.fromEntries([...text.matchAll(/^env (\w+)=(.*)/gm)].map(([, name, value]) => [name, value])),
  }
}
