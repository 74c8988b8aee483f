/*
 * Drives a copied application through whole updates, from a feed that the tests fill, and checks
 * its answers as well as what is left on the disk. One feed, one copy and one running application
 * serve all these tests, which therefore depend on their order: the first needs a copy without a
 * feed, later ones go on with the address set before, and the last ends the application. The
 * functions that read release texts and receive files are also called directly, without the
 * application.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { access, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startUpdateFeed } from '#tests/peers/update-feed.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { type CopiedApplication, copyApplication } from '#tests/support/copied-application.ts'
import { receive } from './receive.ts'
import { readReleaseNotes, readScalar } from './release-text.ts'

let feed: Awaited<ReturnType<typeof startUpdateFeed>>
let copy: CopiedApplication
let app: Application
beforeAll(async () => {
  ;[feed, copy] = await Promise.all([startUpdateFeed(), copyApplication()])
  app = await startApplication({ entry: copy.entry, env: { XDG_CONFIG_HOME: '' } })
})
// The copy is removed only after the application that runs from it has closed.
afterAll(() => Promise.all([feed.close(), app.close().then(copy.remove)]))

/**
 * Leaves a file in the home folder when it runs, by which `refuse` can tell that it never did.
 */
const SETUP = '#!/bin/sh\ntouch "$HOME/was-run"\n'
/**
 * With `==` it has the form of a SHA-512 sum in Base64: 64 bytes make 88 characters. So it passes
 * the check of the form and fails only when compared with the file.
 */
const SUM = 'A'.repeat(86)

test('without a server nobody looks for updates, and one that has published nothing is no failure', async () => {
  const nothing = {
    success: true,
    available: false,
    currentVersion: '0.1.0',
    latestVersion: null,
    skipped: true,
  }
  expect(await app.invoke('Updater.canCheck')).toBe(false)
  expect(await app.invoke('Updater.checkForUpdate')).toEqual({ ...nothing, isInstallable: false })
  await copy.setFeed(feed.address)
  expect(await app.invoke('Updater.canCheck')).toBe(true)
  const missing = { ...nothing, isInstallable: true, reason: 'update_feed_missing' }
  expect(await app.invoke('Updater.checkForUpdate')).toEqual(missing)
})

// The first three cases get as far as the download: a size one too large is noticed when the
// finished file is measured, one too small as soon as a piece exceeds it. The others are refused
// while latest.yml is parsed, before any set-up is requested.
test.each([
  ['a wrong checksum', { sha512: `${SUM}==` }, /checksum differs/],
  ['less than was announced', { size: SETUP.length + 1 }, /size or its checksum differs/],
  ['more than was announced', { size: SETUP.length - 1 }, /larger than/],
  [
    'a set-up from another server',
    { path: 'https://elsewhere.test/setup.exe' },
    /in place of Zenthari-0.2.0/,
  ],
  ['a set-up from another folder', { path: '../../setup.exe' }, /in place of Zenthari-0.2.0/],
  ['a version that is a path', { version: '1.0.0/../x' }, /names no version/],
  ['no checksum', { sha512: '' }, /lacks the size or the checksum/],
])('nothing is installed when the server has %s', async (_name, described, reason) => {
  await copy.setFeed(feed.address)
  feed.publish('0.2.0', SETUP, described)
  await refuse(reason)
})

test('nothing is installed from where the server points to, nor over an open line', async () => {
  feed.publish('0.2.0', SETUP)
  feed.files.set('/Zenthari-0.2.0-setup.exe', (response) => {
    response.writeHead(302, { Location: `${feed.address}/moved.exe` }).end()
  })
  // Following the redirect would bring exactly the published bytes, with the right size and
  // checksum. Only the refusal of redirects can make this download fail.
  feed.files.set('/moved.exe', SETUP)
  await refuse(/points to another address/)
  // Plain http is accepted for this machine alone, so this address is refused before a request is
  // sent.
  await copy.setFeed('http://updates.test/')
  await refuse(/over https only, and not from http:\/\/updates.test/)
})

/**
 * Expects a download to fail as unsafe and to leave nothing behind. Installing must fail too,
 * since each download first forgets the set-up of an earlier one.
 */
async function refuse(reason: RegExp) {
  const answer = await app.invoke('Updater.downloadUpdate')
  expect(answer).toEqual({ success: false, error: expect.stringMatching(reason), code: 'UNSAFE' })
  expect(await app.invoke('Updater.installUpdate')).toMatchObject({ success: false })
  await expect(access(join(app.home, 'was-run'))).rejects.toThrow()
  const ofSystem = process.platform === 'win32' ? 'AppData/Roaming' : '.config'
  // A refusal before the download may come before the folder is made, so a folder that cannot be
  // read counts as empty.
  const kept = await readdir(join(app.home, ofSystem, 'Zenthari/zenthari-updater')).catch(() => [])
  expect(kept).toEqual([])
}

test('notes and lines without an end are read as fast as others', () => {
  const started = performance.now()
  // Each `<` could begin a tag. The pattern for tags stops at the next `<`; one that searched on
  // to the end from each of them would take time that grows with the square of the length.
  const notes = `releaseNotes: ${'<'.repeat(200_000)}`
  expect(readReleaseNotes(notes)).toHaveLength(200_000)
  // The spaces are not at the end, because of the `b`, and have to stay: 5 + 200,000 + 1
  // characters.
  expect(readScalar(`version: 0.2.0${' '.repeat(200_000)}b`, 'version')).toHaveLength(200_006)
  expect(performance.now() - started).toBeLessThan(1000)
})

test('a server that falls silent is given up', async () => {
  // Writes without ending the response, so the status and a first piece arrive, and the silence of
  // 200 ms falls into the reading of the body.
  feed.files.set('/silent', (response) => void response.write('a beginning'))
  const pieces: string[] = []
  const received = async () => {
    for await (const piece of (await receive(new URL(`${feed.address}/silent`), 200)) ?? [])
      pieces.push(String(piece))
  }
  await expect(received()).rejects.toThrow('The server has sent nothing for')
  expect(pieces).toEqual(['a beginning'])
})

test('a set-up that cannot be started leaves the application running', async () => {
  await copy.setFeed(feed.address)
  // The set-up matches its description and is downloaded, but exits within the 600 ms for which
  // its start is watched.
  feed.publish('0.2.0', '#!/bin/sh\nexit 5\n')
  expect(await app.invoke('Updater.downloadUpdate')).toEqual({ success: true })
  // To Windows a script is no program.
  const error = process.platform === 'win32' ? expect.any(String) : 'The set-up ended at once, with code 5.'
  expect(await app.invoke('Updater.installUpdate')).toEqual({ success: false, error, code: 'NOT_STARTED' })
  // The application quits only after a successful start, so it must still answer here.
  await app.invoke('AppInfo.ping')
})

// A block ends at the first line that is not indented, here `size: 3`, and each line loses the
// indent of the first, here two spaces.
test.each([
  ['markup', 'releaseNotes: "<p>Fixed</p><ul><li>A</li><li>B</li></ul>"', 'Fixed\n\n• A\n• B'],
  ['a block of lines', 'releaseNotes: |-\n  First\n\n  Second\nsize: 3', 'First\n\nSecond'],
  ['none', 'size: 3', ''],
])('release notes: %s', (_name, text, notes) => expect(readReleaseNotes(text)).toBe(notes))

// Has to stay the last test that needs the application, since it ends the one that all share.
test('the set-up has the application end before it takes its place', async () => {
  const run = async (...args: string[]) => {
    const script = join(copy.folder, 'src/main/end-running.ts')
    const env = { ...process.env, HOME: app.home, USERPROFILE: app.home }
    const child = spawn(process.execPath, [script, ...args], { env })
    return (await once(child, 'exit'))[0]
  }
  expect(await run('--look')).toBe(3)
  // With `--look` the script only reports by its exit code, 3 while the application runs and 0
  // afterwards, and must not end it.
  expect(app.process.exitCode).toBeNull()
  expect(await run()).toBe(0)
  // On a busy machine the application ends itself before its files are done, and then without the code 0.
  await expect.poll(() => app.process.exitCode ?? app.process.signalCode).not.toBeNull()
  expect(await run('--look')).toBe(0)
})
