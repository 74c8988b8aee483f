/*
 * Lists a folder of 7000 files on a started SSH server, part by part, and checks how the total
 * grows. Each round of the loop hands the names found so far back to the listing, as a user does
 * who asks for more.
 */
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, test as testAnywhere } from 'vitest'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

/** The test's SSH server, and the machine that it stands for, are those of Linux. */
const test = testAnywhere.runIf(process.platform !== 'win32')

let server: SshServer
let app: Application
beforeAll(async () => {
  server = await startSshServer()
  // Comes second, since it needs the server's files.
  app = await startApplicationForPage({ files: server.files })
})
afterAll(() => Promise.all([app.close(), server.close()]))

test('a large folder of a server begins with what fills the tree, and ends complete after "Load more"', async () => {
  const { listFolder } = await import('./list-folder.ts')
  const { workingFolder: path, sshConnectionId } = server.session
  execFileSync('sh', ['-c', 'seq 7000 | xargs touch'], { cwd: path })
  const counts: number[] = []
  let names: string[] = []
  let hasMore = true
  while (hasMore) {
    const known = names.map((name) => ({ name, path: `${path}/${name}`, type: 'file' as const }))
    for await (const part of listFolder({ sshConnectionId }, path, known, known.length + 5000)) {
      // A failure ends the listing with `hasMore` still true, so without the throw the outer loop
      // would go on asking.
      if (part.error !== undefined) throw new Error(part.error)
      names = part.entries.map(({ name }) => name)
      hasMore = part.hasMore
      counts.push(names.length)
    }
  }
  // The first round passes its limit of 5000 at 6200 and stops. The second begins at 6200 and gets
  // the last 800.
  expect(counts).toEqual([200, 2200, 4200, 6200, 7000])
  // The length alone would not show a name that came twice in place of another.
  expect(new Set(names).size).toBe(7000)
})
