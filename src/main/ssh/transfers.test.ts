/*
 * Moves files and folders between this machine and a real SSH server through the application, and
 * then compares both sides on disk. `here` gives paths in the home of the application, `there` in
 * the folder on the server. An upload is answered before it has ended, so the tests follow it by
 * its events, which `upload` empties and `stages` sums up. The tests share the server folder and
 * run in order: `big` stays from the first one on, and what else a test puts there it mostly
 * removes, since later ones compare whole listings.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import {
  chmod,
  mkdir,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test as testAnywhere } from 'vitest'
import type { SshUploadEvent } from '#shared/services/ssh.ts'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

/** The SSH servers of these tests run on this machine, and need Linux or macOS. */
const test = testAnywhere.runIf(process.platform !== 'win32')

/**
 * In bytes: enough that a test can step in while the file is still on its way.
 */
const SIZE = 200_000_000
const connectionId = 'box'
let server: SshServer
let app: Application
/**
 * Those since the latest upload began. The listener reads the variable at every event, so it
 * follows when `upload` puts a new array here.
 */
let events: SshUploadEvent[] = []

beforeAll(async () => {
  server = await startSshServer()
  app = await startApplication({ files: server.files })
  app.on('SshService.uploadEvent', (event) => events.push(event))
  // `here` needs `app.home`, so the application has to be started by now.
  await writeFile(here('big'), Buffer.alloc(SIZE, 'new'))
})
afterAll(() => Promise.all([server.close(), app.close()]))

const here = (name: string) => join(app.home, name)
const there = (name = '') => join(server.session.workingFolder, name)
/**
 * The name is also the task id, by which an upload is cancelled.
 */
const upload = (name: string, replaces?: boolean) => {
  events = []
  const request = { taskId: name, connectionId, localPath: here(name), remoteDir: '~/app' }
  return app.invoke('SshService.startUpload', { ...request, ...(replaces && { replaces }) })
}
/** The names in the folder after one more request, which also removes what a lost line has left. */
const listAfterwards = async () => {
  await app.invoke('SshService.realPath', { connectionId, path: '~' })
  // The order of `readdir` is not fixed, hence the sorting.
  return (await readdir(there())).sort()
}
/**
 * Many events of one stage count once, at its first place: upload, upload, done becomes upload,
 * done.
 */
const stages = () => [...new Set(events.map(({ stage }) => stage))]

test('a file is uploaded, over another one only when that is wanted, and then keeps its permissions', async () => {
  // Drafts: an old one, of an upload that ended with its machine, and a new one, of another machine.
  const [left, other] = ['.zenthari-0123456789ab', '.zenthari-ba9876543210']
  await Promise.all([left, other].map((name) => writeFile(there(name), 'half')))
  // Sets the times to one second after the start of 1970, which makes this draft an old one. The
  // other keeps the present time.
  await utimes(there(left), 1, 1)
  await writeFile(there('big'), 'old')
  await chmod(there('big'), 0o640)
  expect(await upload('big')).toMatchObject({ code: 'EEXIST' })
  expect(await upload('big', true)).toEqual({ success: true })
  await expect.poll(stages).toEqual(['upload', 'done'])
  // The event before `done`, which has to report the last byte.
  expect(events.at(-2)?.progress).toEqual({ current: SIZE, total: SIZE, percent: 100 })
  // The mask removes the bits for the kind of file: 0o100640 becomes 0o640.
  expect((await stat(there('big'))).mode & 0o777).toBe(0o640)
  // `cmp` is silent about equal files; for others it ends with an error, and `execFileSync`
  // throws.
  expect(execFileSync('cmp', [here('big'), there('big')]).toString()).toBe('')
  // The fresh draft has to stay, since the other machine may still be writing it.
  await expect.poll(async () => (await readdir(there())).sort()).toEqual([other, 'big'])
  await rm(there(other))
})

const cancelBig = () => app.invoke('SshService.cancelUpload', { taskId: 'big' })
// Each row gives the name, the stage that has to come last, and what interrupts the upload.
test.each([
  ['cancelled', 'canceled', cancelBig],
  ['cut off', 'error', () => server.restart()],
  ['cut off while the line of all others stands', 'error', () => server.endLatest()],
  [
    'cancelled once the server has fallen silent',
    'canceled',
    async () => {
      server.endLatest('STOP')
      // What the server has sent before it was stopped may still be on its way.
      await sleep(500)
      const begun = performance.now()
      await cancelBig()
      // A server that does not answer must not hold up the cancelling for long.
      expect(performance.now() - begun).toBeLessThan(10_000)
    },
  ],
] as const)('an upload that is %s leaves the old file, and nothing else', async (_how, last, end) => {
  await writeFile(there('big'), 'old')
  expect(await upload('big', true)).toEqual({ success: true })
  // More than one event means that the upload is under way when it is interrupted.
  await expect.poll(() => events.length).toBeGreaterThan(1)
  await end()
  await expect.poll(stages).toEqual(['upload', last])
  // The old content survives only if the new bytes go elsewhere until they are complete.
  expect(await readFile(there('big'), 'utf8')).toBe('old')
  // Asked repeatedly, since each call makes a request, and that is what clears the remains of a
  // lost line.
  await expect.poll(listAfterwards).toEqual(['big'])
})

test('an upload that waits behind many commands is cancelled at once', async () => {
  await mkdir(here('waiting'))
  // Each command prints a word and then sleeps, so it keeps its place on the server for a minute.
  const execIds = Array.from({ length: 8 }, (_, index) => String(index))
  const begun = new Set<string>()
  const stopListening = app.on('SshService.commandOutput', ({ execId }) => begun.add(execId))
  const commands = execIds.map((execId) =>
    app.invoke('SshService.execCommand', { connectionId, command: 'echo begun; sleep 60', execId }),
  )
  // A set of ids, since one command may report output more than once. From here on all eight are
  // running.
  await expect.poll(() => begun.size).toBe(execIds.length)
  stopListening()
  expect(await upload('waiting')).toEqual({ success: true })
  expect(await app.invoke('SshService.cancelUpload', { taskId: 'waiting' })).toEqual({ success: true })
  // Not polled: the event has to be there when the cancelling is answered. No other stage shows
  // that the upload had not begun its work.
  expect(stages()).toEqual(['canceled'])
  // Spares the test the rest of the 60 seconds.
  for (const execId of execIds) app.send('SshService.abortCommand', { execId })
  await Promise.all(commands)
})

test('a folder arrives with all that is in it, and joins one of its name only when that is wanted', async () => {
  await mkdir(here("it's 中文/empty"), { recursive: true })
  await writeFile(here("it's 中文/运行.sh"), 'echo')
  await chmod(here("it's 中文/运行.sh"), 0o755)
  await symlink('运行.sh', here("it's 中文/link"))
  expect(await upload("it's 中文")).toEqual({ success: true })
  // A folder travels as one archive, unlike a single file, which knows only `upload` and `done`.
  await expect.poll(stages).toEqual(['compress', 'upload', 'remote_unzip', 'cleanup', 'done'])
  expect((await readdir(there("it's 中文"))).sort()).toEqual(['empty', 'link', '运行.sh'])
  // The link arrives as a link, not as a copy of the script.
  expect(await readlink(there("it's 中文/link"))).toBe('运行.sh')
  expect((await stat(there("it's 中文/运行.sh"))).mode & 0o777).toBe(0o755)

  // `settings` is a file of its own here, but a link on the server.
  await writeFile(here("it's 中文/settings"), 'new')
  await symlink('../settings', there("it's 中文/settings"))
  await writeFile(there('settings'), 'old')
  // The file to which this link leads is sent as well, and is newer.
  for (const at of [here, there]) await mkdir(at("it's 中文/copies"))
  await writeFile(here("it's 中文/copies/运行.sh"), 'stale')
  await symlink('../运行.sh', there("it's 中文/copies/运行.sh"))
  // As Git writes a link on Windows.
  await writeFile(here("it's 中文/as text"), '../notes')
  // If the upload wrote through this link, `notes` would hold the text `../notes` instead of
  // `stays`.
  await symlink('../notes', there("it's 中文/as text"))
  await writeFile(there('notes'), 'stays')
  await writeFile(there("it's 中文/运行.sh"), 'changed')
  // Differs from the 0o755 of the file that is sent, to show that the file on the server keeps its
  // own permissions.
  await chmod(there("it's 中文/运行.sh"), 0o700)
  await writeFile(there("it's 中文/more"), 'stays')
  expect(await upload("it's 中文")).toMatchObject({ code: 'EEXIST' })
  expect(await upload("it's 中文", true)).toEqual({ success: true })
  await expect.poll(stages).toContain('done')
  // Neither `changed` nor `stale`: the script itself wins over the copy that would reach it
  // through the link.
  expect(await readFile(there("it's 中文/运行.sh"), 'utf8')).toBe('echo')
  expect((await stat(there("it's 中文/运行.sh"))).mode & 0o777).toBe(0o700)
  // Not part of the upload. Joining leaves alone what only the server has.
  expect(await readFile(there("it's 中文/more"), 'utf8')).toBe('stays')
  expect(await readlink(there("it's 中文/settings"))).toBe('../settings')
  // Written through the link, which itself is still there.
  expect(await readFile(there('settings'), 'utf8')).toBe('new')
  expect(await readFile(there('notes'), 'utf8')).toBe('stays')
  await Promise.all(['settings', 'notes'].map((name) => rm(there(name))))
  expect((await readdir(there())).sort()).toEqual(['big', "it's 中文"])
})

test.each([
  ['cancelled', () => app.invoke('SshService.cancelUpload', { taskId: 'tree' })],
  ['cut off', () => server.restart()],
])('a folder that is %s while it is being unpacked is all as it was, or all new', async (_how, end) => {
  // So many files that the unpacking can be interrupted before it is done.
  const names = Array.from({ length: 2000 }, (_, index) => String(index))
  for (const [folder, content] of [
    [here('tree'), 'new'],
    [there('tree'), 'old'],
  ] as const) {
    await mkdir(folder, { recursive: true })
    await Promise.all(names.map((name) => writeFile(join(folder, name), content)))
  }
  const before = await listAfterwards()
  expect(await upload('tree', true)).toEqual({ success: true })
  await expect.poll(stages).toContain('remote_unzip')
  await end()
  // The unpacking may win the race, so each of the three endings is accepted.
  await expect.poll(stages).toContainEqual(expect.stringMatching(/done|canceled|error/))
  await expect.poll(listAfterwards).toEqual(before)
  const contents = await Promise.all(names.map((name) => readFile(there(`tree/${name}`), 'utf8')))
  // One content in all 2000 files: no mixture of old and new.
  expect(new Set(contents).size).toBe(1)
  // After an error either content will do, as a cut line leaves open how far the server came.
  // Otherwise `done` means new and `canceled` means old.
  if (stages().at(-1) !== 'error') expect(contents[0]).toBe(stages().at(-1) === 'done' ? 'new' : 'old')
  await rm(there('tree'), { recursive: true })
})

test('with its connection an upload ends, and leaves nothing there', async () => {
  // A second connection to the same server, so that deleting it leaves `box` to the other tests.
  await app.invoke('SshService.createConnection', { id: 'gone', name: 'Gone', ...server.connection })
  await mkdir(here('large'))
  // Random bytes hardly shrink when packed, so sending the archive still takes its time. Repeated
  // text would become tiny.
  await writeFile(here('large/film'), randomBytes(SIZE))
  const before = await readdir(there())
  events = []
  const request = { taskId: 'gone', connectionId: 'gone', localPath: here('large'), remoteDir: '~/app' }
  expect(await app.invoke('SshService.startUpload', request)).toEqual({ success: true })
  await expect.poll(stages).toContain('upload')
  expect(await app.invoke('SshService.deleteConnection', { id: 'gone' })).toEqual({ success: true })
  await expect.poll(stages).toEqual(['compress', 'upload', 'canceled'])
  // Looked at once, without polling: the draft has to be gone by the time `canceled` is told.
  expect(await readdir(there())).toEqual(before)
})

// As `latin1` the two last characters become the bytes D6 and D0. In UTF-8, D6 needs a byte from
// 80 to BF after it, so the name is invalid.
test.each([
  ['a name that is not in UTF-8', () => writeFile(Buffer.from(`${here('half')}/\xd6\xd0`, 'latin1'), '')],
  ['a file for a folder', () => writeFile(here('half/z'), '')],
  ['a folder for a file', () => mkdir(here('half/a'))],
])('a folder that cannot be uploaded whole, having %s, replaces nothing', async (_what, addEntry) => {
  // Otherwise the entry added by the row before would still be there.
  await rm(here('half'), { recursive: true, force: true })
  for (const [folder, content] of [
    [here('half'), 'new'],
    [there('half'), 'old'],
  ] as const) {
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'file'), content)
  }
  // The server has a folder `z` and a file `a`, the opposite of what the second and third rows add
  // here.
  await mkdir(there('half/z'), { recursive: true })
  await writeFile(there('half/a'), 'old')
  await addEntry()
  expect(await upload('half', true)).toEqual({ success: true })
  await expect.poll(stages).toContain('error')
  expect(events.at(-1)?.message).toMatch(/not in UTF-8|in the way/)
  // `file` could have been replaced without trouble, but nothing may change when a part cannot.
  expect(await readFile(there('half/file'), 'utf8')).toBe('old')
  await rm(there('half'), { recursive: true })
})

test('a download is whole, or leaves what was there', async () => {
  await writeFile(there('big'), Buffer.alloc(SIZE, 'far'))
  await writeFile(here('copy'), 'old')
  const files = await readdir(app.home)
  const request = { connectionId, remotePath: '~/app/big', localPath: here('copy') }
  const downloaded = app.invoke('SshService.downloadFile', request)
  // One more name in the folder: the download is written beside its target, and can now be cut off
  // midway.
  await expect.poll(async () => (await readdir(app.home)).length).toBeGreaterThan(files.length)
  await server.restart()
  expect(await downloaded).toMatchObject({ code: 'CONNECTION_LOST' })
  expect(await readFile(here('copy'), 'utf8')).toBe('old')
  // The unfinished file has been removed as well.
  expect(await readdir(app.home)).toEqual(files)

  expect(await app.invoke('SshService.downloadFile', request)).toEqual({ success: true })
  expect(execFileSync('cmp', [there('big'), here('copy')]).toString()).toBe('')
})

// Not on Windows, which has no `getuid`, and not as root, whose id 0 counts as false here: root
// may read the folder whatever its mode.
testAnywhere.runIf(process.getuid?.())(
  'a folder of which a part may not be read is not packed without it',
  async () => {
    await mkdir(there('half/closed'), { recursive: true })
    await chmod(there('half/closed'), 0)
    const answer = await app.invoke('SshService.zipDir', { connectionId, path: '~/app/half' })
    expect(answer.error).toContain('./half/closed')
    // Given back so that the folder can be read and removed again.
    await chmod(there('half/closed'), 0o700)
    // No archive without the closed part is left behind.
    expect((await readdir(there())).filter((name) => name.endsWith('.zip'))).toEqual([])
  },
)

test('a folder is packed beside itself, and a public key joins the others', async () => {
  // A name like an option: a command that gets it bare would take it for `-r` and `-f`.
  await mkdir(there('-rf'), { recursive: true })
  await writeFile(there('-rf/a'), '')
  // A link to a folder above, as packages that need each other have them.
  await symlink('..', there('-rf/link'))
  const answer = await app.invoke('SshService.zipDir', { connectionId, path: '~/app/-rf' })
  if (answer.error !== undefined) throw new Error(answer.error)
  // With `-Z1`, `unzip` prints just the names, one to a line.
  const packed = execFileSync('unzip', ['-Z1', answer.outputPath]).toString().trim().split('\n')
  // The link is a single entry. Followed, it would lead to the parent, which contains `-rf` again,
  // and so on without end.
  expect(packed.sort()).toEqual(['-rf/', '-rf/a', '-rf/link'])

  await mkdir(join(server.home, '.ssh'))
  // No line break at the end: a key that is simply appended would run into this one.
  await writeFile(join(server.home, '.ssh/authorized_keys'), 'ssh-rsa AAAA first')
  const publicKey = "ssh-ed25519 BBBB it's mine\n"
  // The second time the key is there already, and must not be added again.
  for (const _ of [1, 2]) {
    expect(await app.invoke('SshService.installPublicKey', { connectionId, publicKey })).toEqual({
      success: true,
    })
  }
  expect(await readFile(join(server.home, '.ssh/authorized_keys'), 'utf8')).toBe(
    `ssh-rsa AAAA first\n${publicKey}`,
  )
})
