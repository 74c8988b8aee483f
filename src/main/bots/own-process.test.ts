/*
 * Each case writes a small client program into a temporary folder and runs it as a real child
 * process through `listenInProcess`, whose rejection must carry the shortened reason.
 */
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { OwnerNeeded } from './failures.ts'
import { listenInProcess } from './own-process.ts'

test.each([
  ['missing', "import('no-such-client')", "Cannot find package 'no-such-client'"],
  ['broken', "import('data:text/javascript,}')", "Unexpected token '}'"],
])('a client that is %s is named as the reason, and not tried again', async (_name, load, reason) => {
  const program = join(await mkdtemp(join(tmpdir(), 'client-')), 'events.mjs')
  // The program lies outside the source tree, so it imports the module under test by its absolute
  // file URL.
  const report = new URL('./own-process.ts', import.meta.url)
  await writeFile(
    program,
    `import { reportToHost } from '${report}'\nreportToHost(() => ${load}, async () => {})`,
  )
  const listening = listenInProcess(pathToFileURL(program), {}, new AbortController().signal, () => undefined)
  // `reportToHost` cuts the loader's message at a line break or " imported from ", so no temporary
  // path gets in here.
  await expect(listening).rejects.toStrictEqual(
    new OwnerNeeded(`A part of the application is missing or damaged. Install it again. (${reason})`),
  )
})
