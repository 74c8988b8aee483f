/** Servers of different makes: on each, what was sent arrives unchanged, or what was there before stays. */
import { randomBytes } from 'node:crypto'
import {
  chmod,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test as testAnywhere } from 'vitest'
import { unpackFolder } from '#shared/packed-folder.ts'
import type { SshUploadEvent } from '#shared/services/ssh.ts'
import { startLongWay } from '#tests/peers/ssh-server/long-way.ts'
import { startOtherSshServer } from '#tests/peers/ssh-server/other-ssh-server.ts'
import { startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

/** The SSH servers of these tests run on this machine, and need Linux or macOS. */
const test = testAnywhere.runIf(process.platform !== 'win32')

/**
 * One application serves all the tests. Connection ids therefore differ from test to test, and
 * what one leaves in the local home is still there for the next.
 */
let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

/**
 * Paths on the local side. The server's side is `server.home`, which the tests read directly from
 * disk, so that a result is not judged by the application's own answers.
 */
const here = (...names: string[]) => join(app.home, ...names)

async function save(id: string, connection: { host: string; port: number; username: string }) {
  const answer = await app.invoke('SshService.createConnection', { id, name: id, ...connection })
  expect(answer).toEqual({ success: true })
}

/** Answers the last event of the upload. */
async function upload(connectionId: string, name: string, replaces = false): Promise<SshUploadEvent> {
  // The same name is uploaded twice in one test, first without and then with `replaces`. All three
  // parts are needed to tell the events of those two uploads apart.
  const taskId = `${connectionId} ${name} ${replaces}`
  // Listening begins before the upload is started. An upload that ends before the request is
  // answered would otherwise be missed, and the promise would never settle.
  const ended = new Promise<SshUploadEvent>((resolve) => {
    const stopListening = app.on('SshService.uploadEvent', (event) => {
      // Progress and the events of other tasks are passed over. An error or a cancellation
      // resolves the promise too, so callers have to check the stage themselves.
      if (event.taskId !== taskId || !/done|error|canceled/.test(event.stage)) return
      stopListening()
      resolve(event)
    })
  })
  const request = { taskId, connectionId, localPath: here(name), remoteDir: '~/app', replaces }
  expect(await app.invoke('SshService.startUpload', request)).toEqual({ success: true })
  return ended
}

/** Names, rights and contents. */
async function describeFolder(folder: string): Promise<Record<string, string>> {
  // The "." adds the folder itself, whose rights `readdir` would leave out of the comparison.
  const names = ['.', ...(await readdir(folder, { recursive: true }))]
  const entries = names.sort().map(async (name) => {
    const path = join(folder, name)
    const found = await lstat(path)
    // Latin-1 turns each byte into one character, so random bytes compare without loss. A link is
    // described by its target, not by what it leads to. A folder has no content and reads like
    // "40755 false", a file like "100644 stays".
    const content = found.isSymbolicLink()
      ? await readlink(path)
      : found.isFile() && (await readFile(path, 'latin1'))
    return [name, `${found.mode.toString(8)} ${content}`]
  })
  return Object.fromEntries(await Promise.all(entries))
}

/** A server whose programs know only English letters, as they do where the wanted locale is not installed. */
async function startEnglishServer() {
  const tools = await mkdtemp(join(tmpdir(), 'zenthari-english-'))
  onTestFinished(() => rm(tools, { recursive: true }))
  // The wrappers stand first in the PATH of the server. They call the real programs by their full
  // path, or they would find themselves again.
  for (const name of ['zip', 'find', 'locale']) {
    await writeFile(join(tools, name), `#!/bin/sh\nLC_ALL=C exec /usr/bin/${name} "$@"`, { mode: 0o755 })
  }
  // The `unzip` of small systems does not know links that are compressed.
  const refuse = 'for one; do zipinfo "$one" 2>/dev/null | grep "^l.* def" && exit 1; done'
  // Goes through all arguments and gives up with exit code 1 as soon as one is an archive that
  // lists a compressed link. Arguments that are no archives print nothing and are passed over.
  const unzip = `#!/bin/sh\n${refuse}\nLC_ALL=C exec /usr/bin/unzip "$@"`
  await writeFile(join(tools, 'unzip'), unzip, { mode: 0o755 })
  return startSshServer([], { env: [`PATH=${tools}:/usr/bin:/bin`] })
}

test.each([
  ['an OpenSSH of some years ago', () => startSshServer([], { lacks: ['limits'] })],
  ['an OpenSSH that renews its keys all the time', () => startSshServer(['RekeyLimit 200K'])],
  ['a server of another make', startOtherSshServer],
  ['a server that knows no letters but English ones', startEnglishServer],
])('%s gets and gives everything as it is', async (id, start) => {
  const server = await start()
  onTestFinished(server.close)
  await save(id, server.connection)
  const there = (...names: string[]) => join(server.home, 'app', ...names)
  const connectionId = id

  // The four servers share one local home. Without this, the links and files of the run before
  // would still be there, and `symlink` would fail with EEXIST.
  await rm(here('项目'), { recursive: true, force: true })
  await mkdir(here('项目/private/deep'), { recursive: true })
  // Two million random bytes are more than the 1,048,576 from which `packFile` looks for large
  // files, and they do not shrink. This file is therefore sent apart from the archive, with a line
  // break in its name.
  await writeFile(here('项目/private/deep/two\nlines'), randomBytes(2_000_000))
  await writeFile(here('项目/运行.sh'), 'echo', { mode: 0o750 })
  // The two names take different ways: "a:b" goes into the archive as "./a:b", while a name with a
  // backslash is sent by itself.
  for (const name of ['a:b', 'back\\slash']) await writeFile(here('项目', name), name)
  await symlink('运行.sh', here('项目/link'))
  // `chmod` sets the rights exactly, whereas the mode given to `mkdir` passes through the umask.
  // Under a umask of 022 these rights lose nothing on the server either: 0o710 & ~0o022 is still
  // 0o710.
  await chmod(here('项目/private'), 0o700)
  await chmod(here('项目'), 0o710)
  const sent = await describeFolder(here('项目'))
  expect(await upload(id, '项目')).toMatchObject({ stage: 'done' })
  expect(await describeFolder(there('项目'))).toEqual(sent)
  // One file differs from the local one and another exists on the server alone. Replacing has to
  // restore the first and leave the second, so it merges folders and does not swap them.
  await writeFile(there('项目/运行.sh'), 'changed')
  await writeFile(there('项目/more'), 'stays')
  expect(await upload(id, '项目', true)).toMatchObject({ stage: 'done' })
  // The 100644 holds where the tests run with a umask of 022.
  expect(await describeFolder(there('项目'))).toEqual({ ...sent, more: '100644 stays' })

  // Gives the last of the moves below a real file in its way. Without it, going from `more` to
  // `More` would be a mere change of spelling, which is allowed.
  await writeFile(there('项目/More'), 'stays')

  // Becomes 1,200,000 hexadecimal characters of one byte each, which can be compared as text.
  const content = randomBytes(600_000).toString('hex')
  await writeFile(here('file'), content)
  // The right of the group to write is there for the umask to take away: with 022, 0o775 arrives
  // as 0o755.
  await chmod(here('file'), 0o775)
  expect(await upload(id, 'file')).toMatchObject({ stage: 'done' })
  expect(await readFile(there('file'), 'utf8')).toBe(content)
  // The umask of the server's user applies.
  expect((await lstat(there('file'))).mode & 0o777).toBe(0o775 & ~process.umask())
  await chmod(there('file'), 0o640)
  // Saving under the name of a link must change the file behind it. The link itself has to
  // survive, which the listing at the end of the test confirms.
  await symlink('file', there('link'))
  // The last character takes three bytes in UTF-8, so the text has 1,200,001 characters but
  // 1,200,003 bytes. A length counted in the wrong unit would cut it off.
  const change = { connectionId, path: '~/app/link', content: `${content}中` }
  expect(await app.invoke('SshService.writeFile', change)).toEqual({ success: true })
  expect(await app.invoke('SshService.readText', { connectionId, path: '~/app/file' })).toEqual({
    content: change.content,
  })
  // The rights set by hand above outlast the save, although its content is new.
  expect((await lstat(there('file'))).mode & 0o777).toBe(0o640)
  // Three ways to run into a name that is taken. The check of `file` after the download also
  // proves that none of them has touched its content.
  for (const [verb, request] of [
    ['writeFile', { path: '~/app/file', content: 'another', isNew: true }],
    ['movePath', { from: '~/app/项目/more', to: '~/app/file' }],
    // The two names differ only in a capital.
    ['movePath', { from: '~/app/项目/more', to: '~/app/项目/More' }],
  ] as const) {
    const answer = await app.invoke(`SshService.${verb}`, { connectionId, ...request } as never)
    expect(answer).toMatchObject({ code: 'EEXIST' })
  }
  await rm(here('copy'), { force: true })
  const download = { connectionId, remotePath: '~/app/file', localPath: here('copy') }
  expect(await app.invoke('SshService.downloadFile', download)).toEqual({ success: true })
  expect(await readFile(here('copy'), 'utf8')).toBe(change.content)
  expect((await lstat(here('copy'))).mode & 0o777).toBe(0o640 & ~process.umask())
  // An exact list, so that a temporary file left behind by any of the steps above fails the test.
  expect((await readdir(there())).sort()).toEqual(['file', 'link', '项目'])
})

test('where commands see other folders than the file service, they get no path of it', async () => {
  const shellHome = await mkdtemp(join(tmpdir(), 'zenthari-shell-'))
  const server = await startOtherSshServer({ shellHome })
  onTestFinished(async () => {
    await Promise.all([server.close(), rm(shellHome, { recursive: true })])
  })
  await save('storage', server.connection)
  // Both homes get the same tree. A command that ran in the wrong one would find something to
  // delete there, and the comparison with `before` would show it. The link leads upwards, to catch
  // a deletion that follows links.
  for (const home of [server.home, shellHome]) {
    await mkdir(join(home, 'app/old/deep'), { recursive: true })
    await writeFile(join(home, 'app/old/deep/file'), '')
    await symlink('..', join(home, 'app/old/link'))
  }
  const before = await describeFolder(shellHome)
  const place = { connectionId: 'storage', path: '~/app/old' }
  const refused = { error: expect.stringContaining('see other folders') }
  const command = { connectionId: 'storage', command: 'rm -rf *', cwd: '~/app/old' }
  expect(await app.invoke('SshService.execCommand', command)).toMatchObject(refused)
  expect(await app.invoke('SshService.globFiles', { ...place, pattern: '**' })).toMatchObject(refused)
  expect(await app.invoke('SshService.zipDir', place)).toMatchObject(refused)
  await mkdir(here('new'))
  expect(await upload('storage', 'new')).toMatchObject({ words: { reason: 'otherFolders' } })
  // Deleting still works here, because it can do without commands. The folder goes from the home
  // of the file service, and the one of the shell stays as it was.
  expect(await app.invoke('SshService.deletePath', place)).toEqual({ success: true })
  expect(await readdir(join(server.home, 'app'))).toEqual([])
  expect(await describeFolder(shellHome)).toEqual(before)
})

test('where nobody can say whether commands see the same folders, none deletes any', async () => {
  const shellHome = await mkdtemp(join(tmpdir(), 'zenthari-shell-'))
  const server = await startOtherSshServer({ shellHome, takesFolders: false })
  onTestFinished(async () => {
    await Promise.all([server.close(), rm(shellHome, { recursive: true })])
  })
  await save('closed', server.connection)
  // The same name exists on both sides, so a deletion by command would show as a missing `old` in
  // the home of the shell.
  for (const home of [server.home, shellHome]) await mkdir(join(home, 'old'))
  const place = { connectionId: 'closed', path: '~/old' }
  expect(await app.invoke('SshService.deletePath', place)).toEqual({ success: true })
  expect([await readdir(server.home), await readdir(shellHome)]).toEqual([[], ['old']])
})

test('a server that has files alone takes, replaces and deletes them', async () => {
  const server = await startOtherSshServer({ hasFilesAlone: true })
  onTestFinished(server.close)
  await save('files', server.connection)
  const place = { connectionId: 'files', path: '~/app/file' }
  // The first round creates the file, and its folder as well, which the test has not made. The
  // second replaces what is there.
  for (const content of ['first', 'second']) {
    expect(await app.invoke('SshService.writeFile', { ...place, content })).toEqual({ success: true })
    expect(await readFile(join(server.home, 'app/file'), 'utf8')).toBe(content)
  }
  await writeFile(here('file'), 'third')
  expect(await upload('files', 'file', true)).toMatchObject({ stage: 'done' })
  expect(await readFile(join(server.home, 'app/file'), 'utf8')).toBe('third')
  await mkdir(join(server.home, 'other'))
  await writeFile(join(server.home, 'other/file'), '')
  // The link leads out of the folder that is deleted. It has to go without taking `other/file`
  // along.
  await symlink('../other', join(server.home, 'app/link'))
  const folder = { connectionId: 'files', path: '~/app' }
  expect(await app.invoke('SshService.deletePath', folder)).toEqual({ success: true })
  expect((await readdir(server.home, { recursive: true })).sort()).toEqual(['other', 'other/file'])
})

test.each([
  ['at first', 0o740],
  ['for good', 0o644],
] as const)('a file arrives where new ones have rights of their own %s', async (ownRights, mode) => {
  const server = await startOtherSshServer({ ownRights })
  onTestFinished(server.close)
  await save(ownRights, server.connection)
  await writeFile(here('run'), 'echo')
  await chmod(here('run'), 0o750)
  expect(await upload(ownRights, 'run')).toMatchObject({ stage: 'done' })
  expect((await lstat(join(server.home, 'app/run'))).mode & 0o777).toBe(mode)
  const change = { connectionId: ownRights, path: '~/app/run', content: 'changed' }
  expect(await app.invoke('SshService.writeFile', change)).toEqual({ success: true })
  expect(await readFile(join(server.home, 'app/run'), 'utf8')).toBe('changed')
  // Polled, since the server may still be closing something when the answer has already arrived.
  await expect.poll(server.countOpen).toBe(0)
})

test('what somebody else saves while a text is on its way stays', async () => {
  const server = await startSshServer()
  const way = await startLongWay(server.port, 500)
  onTestFinished(async () => {
    await Promise.all([way.close(), server.close()])
  })
  await save('shared', { ...server.connection, port: way.port })
  const folder = join(server.home, 'app')
  await writeFile(join(folder, 'notes'), 'old')
  const place = { connectionId: 'shared', path: join(folder, 'notes') }
  // Reading first lets the application know the text that the save starts from. A later difference
  // can then be noticed.
  await app.invoke('SshService.readText', place)
  const saved = app.invoke('SshService.writeFile', { ...place, content: 'mine' })
  // A second entry beside `notes` means that the new text is on its way and has not taken the
  // place of the old one yet. The short interval is there to catch this moment.
  await expect.poll(() => readdir(folder), { interval: 5, timeout: 10_000 }).toHaveLength(2)
  await sleep(50)
  // Written straight to the disk, so the application hears nothing of it over its own line.
  await writeFile(join(folder, 'notes'), "a colleague's")
  expect(await saved).toMatchObject({ code: 'CHANGED' })
  expect(await readFile(join(folder, 'notes'), 'utf8')).toBe("a colleague's")
})

test('a distant folder is whole for everybody who asks for it at the same time', async () => {
  const server = await startSshServer()
  const way = await startLongWay(server.port, 80)
  onTestFinished(async () => {
    await Promise.all([way.close(), server.close()])
  })
  await save('distant', { ...server.connection, port: way.port })
  const names = Array.from({ length: 700 }, (_, index) => String(index))
  await Promise.all(names.map((name) => writeFile(join(server.home, 'app', name), '')))
  const list = async () => {
    // An error is returned in place of the number, so that it appears in the comparison below.
    const answer = await app.invoke('SshService.listDir', { connectionId: 'distant', path: '~/app' })
    return answer.error ?? unpackFolder(answer).length
  }
  // The first listing sets up the line, so that the requests below overlap in the listing and not
  // in connecting.
  await list()
  // The eight requests start 40 ms apart, from 0 to 280 ms, so that later ones come in while an
  // earlier one is still reading. Each has to get all 700 names.
  const answers = Array.from({ length: 8 }, (_, index) => sleep(index * 40).then(list))
  expect(await Promise.all(answers)).toEqual(answers.map(() => names.length))
})

test('a line that is cut in the middle of a save leaves the old text or the new one, at whatever moment', async () => {
  const server = await startOtherSshServer()
  onTestFinished(server.close)
  await save('cut', server.connection)
  const folder = join(server.home, 'app')
  await mkdir(folder)
  const place = { connectionId: 'cut', path: '~/app/notes' }
  // Each round cuts the line one step later, from the first step to the twentieth, and starts from
  // the old text again.
  for (let steps = 1; steps <= 20; steps++) {
    await writeFile(join(folder, 'notes'), 'old', { mode: 0o640 })
    server.cutAfter(steps)
    const answer = await app.invoke('SshService.writeFile', { ...place, content: 'new' })
    // Lifts the limit before the next request, which needs a line that holds.
    server.cutAfter(Number.POSITIVE_INFINITY)
    if (answer.error !== undefined) expect(answer).toMatchObject({ code: 'CONNECTION_LOST' })
    // What the lost line has left behind is removed over the next one.
    await app.invoke('SshService.readText', place)
    await expect.poll(() => readdir(folder), { message: `after ${steps} steps` }).toEqual(['notes'])
    const text = await readFile(join(folder, 'notes'), 'utf8')
    // A save that reports success must have left the new text. After a failure both are right,
    // since the line may break when the text is in place but the answer is not yet back.
    expect(answer.error === undefined ? ['new'] : ['old', 'new']).toContain(text)
  }
})

test.each([
  ['late output', { delay: 700 }],
  ['late exit code', { exitsLate: true }],
])('what a command has printed belongs to it, and so does its exit code: %s', async (id, differences) => {
  const server = await startOtherSshServer(differences)
  onTestFinished(server.close)
  await save(id, server.connection)
  // The `sleep` in the background inherits the output of the command and holds it open after the
  // shell has ended with 3. Neither the output nor the exit code may get lost in between.
  const request = { connectionId: id, command: 'sleep 1 & echo late; echo error >&2; exit 3' }
  expect(await app.invoke('SshService.execCommand', request)).toEqual({
    exitCode: 3,
    stdout: 'late\n',
    stderr: 'error\n',
  })
})

test('a server with a single session says so to all who need a second one', async () => {
  const server = await startSshServer(['MaxSessions 1'])
  onTestFinished(server.close)
  await save('single', server.connection)
  // Takes up the one session that the server allows, so the installations below find none left.
  await app.invoke('SshService.listDir', { connectionId: 'single', path: '~' })
  const request = { connectionId: 'single', publicKey: 'ssh-ed25519 AAAA' }
  const install = () => app.invoke('SshService.installPublicKey', request)
  // Two requests at once and one after them have to give the same reason, whether the refusal is
  // new or has been met before.
  for (const answer of [...(await Promise.all([install(), install()])), await install()])
    expect(answer).toMatchObject({ words: { reason: 'tooFewSessions' } })
})

test('a server that has refused commands for a while runs the next one', async () => {
  const server = await startOtherSshServer()
  onTestFinished(server.close)
  await save('busy', server.connection)
  const run = () => app.invoke('SshService.execCommand', { connectionId: 'busy', command: 'echo done' })
  server.refuseCommands(true)
  // Several refusals in a row must not be remembered as a lasting answer: the command after them
  // has to run on the same connection.
  for (let count = 0; count < 4; count++) {
    expect(await run()).toMatchObject({ error: expect.stringContaining('refused') })
  }
  server.refuseCommands(false)
  expect(await run()).toMatchObject({ stdout: 'done\n' })
})

test('on a server without room, what was there stays', async () => {
  const server = await startOtherSshServer({ room: 3_000_000 })
  onTestFinished(server.close)
  await save('full', server.connection)
  const there = (...names: string[]) => join(server.home, 'app', ...names)
  await mkdir(there('folder'), { recursive: true })
  await Promise.all(['notes', 'folder/notes'].map((name) => writeFile(there(name), 'old')))
  const before = await describeFolder(there())

  // Four million bytes, more than the room of three million. They repeat so much that the packed
  // folder is tiny, so room can run out on unpacking, when the old files are already at stake.
  const content = 'new '.repeat(1_000_000)
  await mkdir(here('folder'))
  await Promise.all(['notes', 'folder/notes'].map((name) => writeFile(here(name), content)))
  const change = { connectionId: 'full', path: '~/app/notes', content }
  expect(await app.invoke('SshService.writeFile', change)).toMatchObject({ error: expect.any(String) })
  expect(await upload('full', 'notes', true)).toMatchObject({ stage: 'error', message: expect.any(String) })
  expect(await upload('full', 'folder', true)).toMatchObject({ stage: 'error', code: 'ENOSPC' })
  // Compares names, rights and contents, so half-written files left by the three failures would
  // show as well.
  expect(await describeFolder(there())).toEqual(before)
})
