import { setTimeout as sleep } from 'node:timers/promises'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { Line } from './line.ts'

const MOST_SAID = 10_000
/** Longer nobody waits for a terminal. */
const LANGUAGE_MS = 2000

/**
 * That of this machine, where the server has it: with one that it lacks, its programs know no letters but English ones.
 * Else one that has them all.
 */
export async function findLanguage(line: Line): Promise<string | undefined> {
  const { LANG } = process.env
  const wanted = [...(LANG ? [LANG] : []), 'C.UTF-8', 'en_US.UTF-8'].map(quoteForShell).join(' ')
  const script = `for one in ${wanted}; do [ "$(LC_ALL=$one locale charmap 2>/dev/null)" = UTF-8 ] && echo "language=$one" && exit; done`
  const answer = new Promise<string>((resolve, reject) => {
    line.client.exec(`exec /bin/sh -c ${quoteForShell(script)}`, (error, channel) => {
      if (error) return reject(error)
      let said = ''
      channel.on('data', (data: Buffer) => {
        if (said.length < MOST_SAID) said += data
      })
      channel.stderr.resume()
      channel.on('close', () => resolve(said))
    })
  })
  const said = await Promise.race([answer, sleep(LANGUAGE_MS, '')]).catch(() => '')
  return said.match(/^language=(.+)$/m)?.[1] ?? LANG
}
