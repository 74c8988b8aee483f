import type { ClientChannel } from 'ssh2'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { Line } from './line.ts'

const MOST_SAID = 10_000
/** Longer nobody waits for a terminal. */
const LONGEST_MS = 2000

/** By address: each terminal has a line of its own, and would ask again. */
const known = new Map<string, string>()

/**
 * That of this machine, where the server has it: with one that it lacks, its programs know no letters but English ones.
 * Else one that has them all.
 */
export async function findLanguage(line: Line, address: string): Promise<string | undefined> {
  const { LANG } = process.env
  const wanted = [...(LANG ? [LANG] : []), 'C.UTF-8', 'en_US.UTF-8'].map(quoteForShell).join(' ')
  const isThere = '[ "$(LC_ALL=$one locale charmap 2>/dev/null)" = UTF-8 ]'
  const script = `for one in ${wanted}; do ${isThere} && echo "language=$one" && exit; done`
  // A line that is gone by now says so when the terminal is opened.
  const said =
    known.get(address) ?? (await ask(line, `exec /bin/sh -c ${quoteForShell(script)}`).catch(() => ''))
  const [, language = LANG] = said.match(/^language=(.+)$/m) ?? []
  if (said) known.set(address, said)
  return language
}

/** Nothing where no such command runs. */
function ask(line: Line, command: string): Promise<string> {
  return new Promise((resolve) => {
    let said = ''
    let channel: ClientChannel | undefined
    const end = () => {
      clearTimeout(timer)
      channel?.close()
      resolve(said)
    }
    const timer = setTimeout(end, LONGEST_MS)
    line.client.exec(command, (error, opened) => {
      if (error) return end()
      channel = opened
      opened.on('data', (data: Buffer) => {
        if (said.length < MOST_SAID) said += data
      })
      opened.stderr.resume()
      opened.on('close', end)
    })
  })
}
