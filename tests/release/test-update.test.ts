/** The script that lets developers try an update, in a project of its own whose application only waits. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { beforeEach, expect, test, vi } from 'vitest'
import { listen } from '../support/listen.ts'
import { SOON } from '../support/soon.ts'

/**
 * Starts a copy of the script in a temporary project, reads the feed that it serves and checks
 * what it leaves on disk. The feed has a fixed port, so these tests cannot run beside anything
 * else that uses it. Both tests turn on `dev-app-update.yml`, which the script changes only while
 * it runs.
 */
const ROOT = fileURLToPath(new URL('../..', import.meta.url))
const FEED = 'http://127.0.0.1:18080'
const LATEST = 'version: 1.2.3\npath: Zenthari-1.2.3-setup.exe\nsize: 6\n'
let project: string

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), 'zenthari-test-update-'))
  for (const path of ['scripts', 'src/shared', 'dist']) mkdirSync(join(project, path), { recursive: true })
  for (const path of ['scripts/test-update.ts', 'src/shared/update-server.ts'])
    cpSync(join(ROOT, path), join(project, path))
  write('package.json', '{ "type": "module" }')
  write('scripts/dev.ts', 'setInterval(() => undefined, 1000)')
  write('dist/latest.yml', LATEST)
  write('dist/Zenthari-1.2.3-setup.exe', 'set-up')
  return () => rmSync(project, { recursive: true, force: true })
})

const write = (name: string, text: string) => writeFileSync(join(project, name), text)
const read = (name: string) => readFileSync(join(project, name), 'utf8')

function start() {
  const child = spawn(process.execPath, ['scripts/test-update.ts'], { cwd: project, stdio: 'ignore' })
  return { child, ended: once(child, 'exit').then(([code]) => code) }
}

test.each(['SIGINT', 'SIGTERM', 'SIGHUP'] as const)(
  'ended by %s, it leaves every file as it was',
  async (signal) => {
    write('dev-app-update.yml', 'url: own\n')
    const { child, ended } = start()
    // The feed's address in this file is the sign that the script has come far enough to be asked.
    await vi.waitFor(() => expect(read('dev-app-update.yml')).toContain(`url: ${FEED}\n`), SOON)
    const fetchText = async (path: string) => (await fetch(FEED + path)).text()
    // The feed offers 1.2.4 where `dist` holds 1.2.3, and the files on disk keep their version. A
    // query does not hinder the lookup.
    expect(await fetchText('/latest.yml?x=1')).toBe(LATEST.replaceAll('1.2.3', '1.2.4'))
    expect(await fetchText('/Zenthari-1.2.4-setup.exe')).toBe('set-up')
    // The slash is encoded because `fetch` would resolve a plain `/../` itself before sending it.
    expect(await fetchText('/..%2fpackage.json')).toBe('Not found')
    expect(read('dist/latest.yml')).toBe(LATEST)
    child.kill(signal)
    // A second signal must not break off the clean-up that the first one began.
    child.kill(signal)
    expect(await ended).toBe(0)
    expect(read('dev-app-update.yml')).toBe('url: own\n')
  },
)

test('without a set-up or a free port it changes nothing', async () => {
  // Takes the port of FEED first; once it is free again, the missing `latest.yml` is the only
  // obstacle.
  const other = await listen(createServer(), 18080)
  expect(await start().ended).toBe(1)
  await other.close()
  rmSync(join(project, 'dist/latest.yml'))
  expect(await start().ended).toBe(1)
  expect(existsSync(join(project, 'dev-app-update.yml'))).toBe(false)
})
