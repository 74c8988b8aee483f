/** Starts that fail, and starts while another Zenthari runs or after one was killed. */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ENTRY, startApplication } from '../support/application.ts'
import { SOON } from '../support/soon.ts'
import { processesOf } from '../support/window.ts'

let home: string
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'zenthari-start-'))
})
afterEach(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))

/** Starts the application and waits until it has ended by itself. */
async function startBriefly(env: Record<string, string> = {}) {
  const child = spawn(process.execPath, [ENTRY], {
    env: { ...process.env, HOME: home, DISPLAY: '', WAYLAND_DISPLAY: '', ...env },
  })
  const [output, errors, [exitCode]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, 'exit'),
  ])
  return { output, errors, exitCode }
}

test.each<[string, { file?: string; env?: Record<string, string> }, RegExp]>([
  [
    'a file in the place of the data directory',
    { file: '.Zenthari' },
    /a file stands in its place: move that file away/,
  ],
  ['a damaged database', { file: '.Zenthari/data.db' }, /data\.db .*damaged: put a backup copy in its place/],
  [
    'a browser that is not there',
    { env: { DISPLAY: ':none', CHROMIUM_PATH: '/nowhere' } },
    /no browser at \/nowhere: correct the variable/,
  ],
  [
    'a folder in the place of the browser',
    { env: { DISPLAY: ':none', CHROMIUM_PATH: '/opt' } },
    /no browser at \/opt: correct the variable/,
  ],
])('%s ends the start with one sentence that helps', async (_name, { file, env }, sentence) => {
  if (file) {
    await mkdir(dirname(join(home, file)), { recursive: true })
    await writeFile(join(home, file), 'not what it should be'.repeat(1000))
  }
  const { errors, exitCode } = await startBriefly(env)
  expect(errors).toMatch(sentence)
  expect(errors.trim().split('\n')).toHaveLength(1)
  expect(exitCode).toBe(1)
})

/** Makes a program for `PATH` or `CHROMIUM_PATH`. */
async function addProgram(name: string, script: string): Promise<string> {
  const path = join(home, name)
  await writeFile(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return path
}

test('a browser that calls it a success to have shown nothing does not keep the reason from the user', async () => {
  const told = join(home, 'told')
  await addProgram('zenity', `echo "$@" > '${told}'`)
  const CHROMIUM_PATH = await addProgram('browser', 'exit 0')
  await startBriefly({ DISPLAY: ':none', CHROMIUM_PATH, PATH: `${home}:${process.env.PATH}` })
  expect(await readFile(told, 'utf8')).toContain(`The browser ${CHROMIUM_PATH} opened no window`)
})

test('where the administrator lets no program control a browser, the ordinary one leads to the application', async () => {
  const opened = join(home, 'opened')
  await addProgram('xdg-open', `cat "$1" > '${opened}.part'; mv '${opened}.part' '${opened}'`)
  const CHROMIUM_PATH = await addProgram(
    'browser',
    "echo 'DevTools remote debugging is disallowed by the system admin.' >&2; exec sleep 60",
  )
  const env = { DISPLAY: ':none', CHROMIUM_PATH, PATH: `${home}:${process.env.PATH}` }
  const app = await startApplication({ home, env })
  await expect.poll(() => readFile(opened, 'utf8').catch(() => ''), SOON).toContain(`href="${app.address}"`)
  expect(app.log()).toContain('The administrator of this computer lets no program control a browser')
  await app.close()
})

test('where the display is gone, the application serves its page all the same', async () => {
  const app = await startApplication({ home, env: { DISPLAY: ':4321' } })
  expect(await app.invoke('AppInfo.getHomeDir')).toBe(home)
  await app.close()
})

test('a file that never answers does not keep the application from quitting', async () => {
  const file = join(home, 'never')
  execFileSync('mkfifo', [file])
  // Has the host read a pipe into which nobody writes, which hangs like a file on a drive that is gone. By itself the
  // application reads no pipe.
  const read = `import { readFile } from 'node:fs'; readFile(${JSON.stringify(file)}, () => undefined)`
  const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(read)}`
  const app = await startApplication({ home, env: { NODE_OPTIONS } })
  await app.close()
})

test('the application ends with the npm that started it', async () => {
  const shell = spawn('sh', ['-c', `"${process.execPath}" "${ENTRY}"; true`], {
    env: { ...process.env, HOME: home, DISPLAY: '', WAYLAND_DISPLAY: '', npm_lifecycle_event: 'start' },
  })
  await once(shell.stdout, 'data')
  shell.kill()
  // The shell's output ends only with the last process that holds it.
  await text(shell.stdout)
  expect(await processesOf(home)).toEqual([])
})

test.each([
  ['a home directory', '.'],
  // In a folder this deep, the path of a socket is too long, and the system cuts it off.
  ['a home directory far down', 'x'.repeat(100)],
])('in %s a second start repeats the address; a killed first one is no obstacle', async (_name, below) => {
  const inner = join(home, below)
  await mkdir(inner, { recursive: true })
  const killed = await startApplication({ home: inner })
  killed.process.kill('SIGKILL')
  await once(killed.process, 'exit')
  const app = await killed.restart()
  expect(await startBriefly({ HOME: inner })).toEqual({
    output: `Zenthari is running. Open this address in a browser on this machine:\n${app.address}\n`,
    errors: '',
    exitCode: 0,
  })
  expect(await app.invoke('AppInfo.getHomeDir')).toBe(inner)
  await app.close()
})
