/** What is asked of a server when it has much to do, and when the line is lost. */
import { execFileSync } from 'node:child_process'
import { chmod, mkdir, readdir, readFile, rmdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test as testAnywhere } from 'vitest'
import { unpackFolder } from '#shared/packed-folder.ts'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

/** The SSH servers of these tests run on this machine, and need Linux or macOS. */
const test = testAnywhere.runIf(process.platform !== 'win32')

const connectionId = 'box'
let server: SshServer
let app: Application

beforeAll(async () => {
  server = await startSshServer()
  // `mine` lies in this added folder, so a command finds it by its bare name only if the user's
  // profile was read.
  await writeFile(join(server.home, '.profile'), 'export PATH="$HOME/tools:$PATH"')
  // Some people print a greeting in `.bashrc`, which also spoils their copies by `scp`.
  await writeFile(join(server.home, '.bashrc'), 'echo welcome')
  await mkdir(join(server.home, 'tools'))
  await writeFile(join(server.home, 'tools/mine'), '#!/bin/sh\necho found', { mode: 0o755 })
  app = await startApplication({ files: server.files })
})
afterAll(() => Promise.all([server.close(), app.close()]))

/**
 * The same folder as `~/app` in the requests, seen directly on this machine's disk.
 */
const there = (name = '') => join(server.session.workingFolder, name)
const run = (command: string, execId?: string) =>
  app.invoke('SshService.execCommand', { connectionId, command, cwd: '~/app', ...(execId && { execId }) })

test('programs of the user are found, and more commands than the server takes wait for each other', async () => {
  // `MOST_COMMANDS` in `server.ts` is 8, so 17 of these 25 wait until an ended command hands on
  // its place.
  const answers = Array.from({ length: 25 }, (_, index) => run(`mine; sleep 0.1; echo ${index}`))
  expect((await Promise.all(answers)).map(({ stdout }) => stdout)).toEqual(
    Array.from(answers, (_, index) => `found\n${index}\n`),
  )
  // Each command leaves something running that keeps its channel.
  for (let round = 0; round < 12; round++) {
    // The answer comes while `sleep` still holds the channel. Once eight such channels are left
    // over, a new command makes nine, and the one left longest ago is closed to make room.
    expect(await run('sleep 20 & echo started')).toMatchObject({ exitCode: 0, stdout: 'started\n' })
  }
})

test('a command that prints without end costs no memory, and is stopped with all that it has started', async () => {
  // A length of its own, since other tests on this machine also run `sleep`.
  const sleep = `sleep ${20_000 + process.pid}`
  // Two ways to outlive a simple stop: `setsid` moves one `sleep` into a session of its own, and
  // the `:` keeps the subshell from being replaced by the other, which is then a grandchild.
  const running = run(`setsid ${sleep} & (${sleep}; :) & yes`, 'yes')
  await new Promise<void>((resolve) => {
    const stopListening = app.on('SshService.commandOutput', () => {
      stopListening()
      resolve()
    })
  })
  await new Promise((resolve) => setTimeout(resolve, 2000))
  // `ps` gives kilobytes, so the limit below is about 400 MB, after two seconds of output from
  // `yes`.
  const memory = execFileSync('ps', ['-o', 'rss=', '-p', String(app.process.pid)])
  expect(Number(memory)).toBeLessThan(400_000)
  app.send('SshService.abortCommand', { execId: 'yes' })
  const { stdout, stderr } = await running
  expect([stdout.length, stderr]).toEqual([50_000, '\n[Stopped by the user]'])
  // The brackets keep `pgrep -f` from counting the shell that runs it: `[s]leep 20123` matches
  // `sleep 20123`, but not its own text.
  expect(await run(`pgrep -fc "[s]${sleep.slice(1)}"`)).toMatchObject({ stdout: '0\n' })
})

test('a line that is lost in the middle makes nothing look done, and the next request has a new one', async () => {
  const running = run('echo begun; touch begun; sleep 60; echo done')
  await expect.poll(() => readdir(there())).toContain('begun')
  await server.restart()
  // The command may have been carried out, so it is not repeated: `begun` is there once, and the
  // exit code does not claim success.
  expect(await running).toMatchObject({
    exitCode: 1,
    stdout: 'begun\n',
    stderr: expect.stringContaining('may still run'),
  })

  await writeFile(there('text'), 'old')
  const content = 'new'.repeat(20_000_000)
  const written = app.invoke('SshService.writeFile', { connectionId, path: '~/app/text', content })
  // The third entry beside `begun` and `text` is the unfinished file, so the line is cut while the
  // 60 million characters are under way.
  await expect.poll(async () => (await readdir(there())).length).toBe(3)
  await server.restart()
  expect(await written).toMatchObject({ code: 'CONNECTION_LOST' })
  expect(await readFile(there('text'), 'utf8')).toBe('old')
  // With the next request, what is left of the unfinished file is removed.
  const listAfterwards = async () => {
    await app.invoke('SshService.realPath', { connectionId, path: '~' })
    return readdir(there())
  }
  // Polled, since `Server.disk` starts the cleaning without waiting for it, and a list read right
  // after the request may still show the leftover.
  await expect.poll(listAfterwards).toEqual(['begun', 'text'])

  // Only the next request notices that the line is gone.
  await server.restart()
  const answer = await app.invoke('SshService.readText', { connectionId, path: '~/app/text' })
  expect(answer).toEqual({ content: 'old' })
})

test('a folder that was to be made as the line fell silent is there all the same', async () => {
  // Makes sure that a line stands, which the next step can then silence.
  await run('true')
  server.endLatest('STOP')
  const made = app.invoke('SshService.makeDir', { connectionId, path: '~/app/made' })
  await new Promise((resolve) => setTimeout(resolve, 500))
  server.endLatest()
  expect(await made).toEqual({ success: true })
  // Fails if the folder is missing, so the reported success is checked against the disk as well.
  await rmdir(there('made'))
})

test('a large folder comes in parts, and each entry once', async () => {
  await mkdir(there('many'))
  execFileSync('sh', ['-c', 'seq 1 5000 | xargs touch'], { cwd: there('many') })
  const names: string[] = []
  let hasMore: boolean | undefined = true
  while (hasMore) {
    // The count of names so far is where the next part begins: with full parts, at 0, 2000 and
    // 4000.
    const request = { connectionId, path: '~/app/many', from: names.length, most: 2000 }
    const answer = await app.invoke('SshService.listDir', request)
    if (answer.error !== undefined) throw new Error(answer.error)
    expect(answer.start).toBe(there('many/'))
    names.push(...unpackFolder(answer).map(({ name }) => name))
    hasMore = answer.hasMore
    // After a lost line, the list goes on where it was.
    if (names.length === 2000) await server.restart()
  }
  // Both lists are sorted as text, and an entry that came twice or not at all would make them
  // differ.
  expect(names.toSorted()).toEqual(Array.from({ length: 5000 }, (_, index) => String(index + 1)).toSorted())
})

test('a file without a size is read no further than the limit', async () => {
  // The file of this test's process: the server may let only root read its own.
  const request = { connectionId, path: `/proc/${process.pid}/pagemap` }
  // The stated size of this file is 0, so the limit can only be noticed by counting what arrives.
  expect(await app.invoke('SshService.readText', request)).toMatchObject({ code: 'EFBIG' })
  expect(await app.invoke('SshService.readText', { ...request, offset: 2 })).toMatchObject({ code: 'EFBIG' })
})

// Only root may give files away.
testAnywhere.runIf(process.getuid?.() === 0)('a file that belongs to others stays theirs', async () => {
  await writeFile(there('theirs'), 'old')
  execFileSync('chown', ['12:12', there('theirs')])
  await chmod(there('theirs'), 0o664)
  const change = { connectionId, path: there('theirs'), content: 'new' }
  expect(await app.invoke('SshService.writeFile', change)).toEqual({ success: true })
  // A new file that simply took the old one's place would belong to root here, so owner and rights
  // are compared along with the content.
  const found = execFileSync('stat', ['-c', '%u:%g %a', there('theirs')]).toString()
  expect([found, await readFile(there('theirs'), 'utf8')]).toEqual(['12:12 664\n', 'new'])
})

// Root has the id 0 and Windows has no `getuid`, so both skip this test.
testAnywhere.runIf(process.getuid?.())(
  'where only one command has room, the next one runs once it is stopped',
  async () => {
    const small = await startSshServer(['MaxSessions 2'])
    onTestFinished(small.close)
    const inSmall = { connectionId: 'small', execId: 'first' }
    const connection = { id: 'small', name: 'Small', ...small.connection }
    expect(await app.invoke('SshService.createConnection', connection)).toEqual({ success: true })
    // The service for files takes one of the two sessions that this server allows.
    await app.invoke('SshService.listDir', { ...inSmall, path: '~' })
    const begun = new Promise((resolve) => app.on('SshService.commandOutput', resolve))
    // `sleep` inherits the ignored TERM from the shell, so that signal ends neither of them.
    const command = 'trap "" TERM; echo begun; sleep 60'
    const first = app.invoke('SshService.execCommand', { ...inSmall, command })
    await begun
    app.send('SshService.abortCommand', inSmall)
    expect(await first).toMatchObject({ stdout: 'begun\n', stderr: '\n[Stopped by the user]' })
    const next = await app.invoke('SshService.execCommand', { connectionId: 'small', command: 'echo next' })
    expect(next).toMatchObject({ stdout: 'next\n' })
  },
)
