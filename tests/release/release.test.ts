/** The release script in a project of its own, with a git remote and a real server to upload to. */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type SshServer, startSshServer } from '../peers/ssh-server/ssh-server.ts'

/**
 * Runs a copy of the release script as a child process and judges it by its exit code, its output,
 * the git history and the uploaded files. One SSH server serves all tests, but the project, its
 * bare remote, the upload folder and a wrapper around `scp` are made anew before each test.
 * `release` points the script at these, and the variables BUILD, REFUSED and HOOK choose the step
 * at which a run breaks. The tests share `folder`, `project` and `uploads`, so they must run one
 * after another.
 */
const ROOT = fileURLToPath(new URL('../..', import.meta.url))
let server: SshServer
let folder: string
let project: string
let uploads: string
beforeAll(async () => {
  server = await startSshServer()
})
afterAll(() => server.close())

/**
 * Throws if git exits with an error, so a failed step of the preparation ends the test at once.
 */
const git = (...args: string[]) => execFileSync('git', args, { cwd: project, encoding: 'utf8' }).trim()
const read = (name: string) => readFileSync(join(project, name), 'utf8')

/** Stands in for the build: as quick, slow or faulty as the test wants it. */
const BUILD = `
const { version } = JSON.parse(fs.readFileSync('package.json'))
if (process.env.BUILD === 'fails') process.exit(1)
fs.mkdirSync('dist', { recursive: true })
if (process.env.BUILD !== 'forgets') fs.writeFileSync('dist/Zenthari-' + version + '-setup.exe', 'set-up')
fs.writeFileSync('dist/latest.yml', 'version: ' + version)
fs.writeFileSync('dist/built', '')
if (process.env.BUILD === 'takes long') setInterval(() => undefined, 1000)
`

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zenthari-release-'))
  project = join(folder, 'project')
  uploads = join(folder, 'uploads')
  for (const path of ['project/scripts', 'project/src/shared', 'uploads', 'bin'])
    mkdirSync(join(folder, path), { recursive: true })
  for (const path of [
    'scripts/release.ts',
    'scripts/next-version.ts',
    'scripts/start-of.mjs',
    'src/shared/update-server.ts',
  ])
    cpSync(join(ROOT, path), join(project, path))
  const manifest = { name: 'zenthari', version: '0.3.1' }
  const scripts = { 'build:win': 'node build.cjs' }
  const save = (name: string, content: object) =>
    writeFileSync(join(project, name), `${JSON.stringify(content, null, 2)}\n`)
  save('package.json', { ...manifest, type: 'module', scripts })
  save('package-lock.json', { ...manifest, packages: { '': manifest } })
  // The ending `.cjs` lets the build use `require`, although the manifest declares the project's
  // scripts to be modules.
  writeFileSync(join(project, 'build.cjs'), `const fs = require('node:fs')${BUILD}`)
  // Without this the output of the build would show up in `git status`, which the tests expect to
  // be empty.
  writeFileSync(join(project, '.gitignore'), 'dist/\n')
  const { port, privateKeyPath } = server.connection
  // Calls the real `scp` with the port and the key of this server, which the release script cannot give it.
  const options = `-q -P ${port} -i ${privateKeyPath} -o StrictHostKeyChecking=no -o UserKnownHostsFile=/dev/null`
  // Stands before the real `scp` because `bin` comes first in PATH. It fails if its first argument
  // ends with REFUSED: `latest.yml` stops that file and lets the set-up through. REFUSED must not
  // be empty, since the pattern would then match every upload.
  writeFileSync(
    join(folder, 'bin/scp'),
    `#!/bin/sh\ncase "$1" in *"$REFUSED") exit 1;; esac\nexec /usr/bin/scp ${options} "$@"\n`,
    { mode: 0o755 },
  )
  execFileSync('git', ['init', '-q', '--bare', join(folder, 'remote')])
  git('init', '-q', '-b', 'main')
  git('config', 'user.email', 'test@example.test')
  git('config', 'user.name', 'Test')
  git('add', '.')
  git('commit', '-qm', 'begin')
  git('remote', 'add', 'origin', join(folder, 'remote'))
  git('push', '-q', 'origin', 'main')
  // Lets a commit pass while HOOK is unset or empty, and refuses it with `HOOK=no`. Files below
  // `.git` are not tracked, so the hook leaves the status empty.
  writeFileSync(join(project, '.git/hooks/pre-commit'), '#!/bin/sh\ntest -z "$HOOK"\n', { mode: 0o755 })
  // Vitest calls the returned function after each test.
  return () => rmSync(folder, { recursive: true, force: true })
})

/**
 * `env` comes last, so a test can replace any default, such as the host or REFUSED. The child is
 * handed out as well, for the test that interrupts it.
 */
function release(type: string | undefined, env: Record<string, string> = {}) {
  const child = spawn(process.execPath, ['scripts/release.ts', ...(type ? [type] : [])], {
    cwd: project,
    env: {
      ...process.env,
      PATH: `${join(folder, 'bin')}:${process.env.PATH}`,
      SERVER_USER: server.connection.username,
      SERVER_HOST: '127.0.0.1',
      SERVER_PATH: uploads,
      REFUSED: 'nothing',
      ...env,
    },
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
  // Waits for `close` rather than `exit`, because output can still arrive after the process has
  // ended.
  return { child, ended: once(child, 'close').then(([code]) => ({ code, output })) }
}

test('a release reaches the server and the remote, and commits nothing but its version', async () => {
  const { code, output } = await release('minor').ended
  expect(output).toContain('Release v0.4.0 done!')
  expect(code).toBe(0)
  expect(readdirSync(uploads).sort()).toEqual(['Zenthari-0.4.0-setup.exe', 'latest.yml'])
  // The set-up has to go first: whoever reads `latest.yml` must already find the file that it
  // names.
  expect(output.indexOf('setup.exe')).toBeLessThan(output.indexOf('/latest.yml'))
  // `ls-remote` also lists HEAD, which the pattern leaves out because it does not begin with
  // `refs/`.
  expect(git('ls-remote', 'origin').match(/refs\/\S+/g)).toEqual(['refs/heads/main', 'refs/tags/v0.4.0'])
  expect(git('show', '--format=%s', '--name-only').split('\n')).toEqual([
    'chore: release v0.4.0',
    '',
    'package-lock.json',
    'package.json',
  ])
  expect(JSON.parse(read('package-lock.json')).packages[''].version).toBe('0.4.0')
  expect(git('status', '--porcelain')).toBe('')
})

test.each([
  ['without a version', undefined, {}, /Usage/],
  ['with a misspelt one', 'ptach', {}, /Usage/],
  ['with a path for one', '1.0.0/../..', {}, /Usage/],
  ['with an earlier one', '0.2.10', {}, /a version after 0.3.1/],
  ['with one that came before it', '0.3.1-beta', {}, /a version after 0.3.1/],
  ['with a zero too many', '01.2.3', {}, /Usage/],
  ['when it was released before', '0.4.0', {}, /v0.4.0 was released already/],
  ['when the build fails', 'patch', { BUILD: 'fails' }, /npm has failed/],
  [
    'when the build forgets the set-up',
    'patch',
    { BUILD: 'forgets' },
    /Zenthari-0.3.2-setup.exe not found after build/,
  ],
  ['when the set-up does not arrive', 'patch', { REFUSED: 'setup.exe' }, /scp has failed/],
  [
    'when git refuses it, and no server has it',
    'patch',
    { SERVER_HOST: '你的服务器IP', HOOK: 'no' },
    /git has failed/,
  ],
])('nothing changes %s', async (_name, type, env, reason) => {
  // Only the remote gets this tag, so the case `0.4.0` can learn of the earlier release from there
  // alone. The `patch` cases go to 0.3.2 and do not meet it.
  git('push', '-q', 'origin', 'main:refs/tags/v0.4.0')
  const { code, output } = await release(type, env).ended
  expect(output).toMatch(reason)
  expect(code).toBe(1)
  expectUnchanged()
})

function expectUnchanged() {
  // An empty status also shows that both manifests have their old version again, as they are
  // tracked.
  expect(git('status', '--porcelain')).toBe('')
  expect(git('log', '--format=%s')).toBe('begin')
  expect(readdirSync(uploads)).toEqual([])
}

test('unfinished work and a missing remote are told before anything is built', async () => {
  writeFileSync(join(project, 'src/half-done.ts'), '')
  expect((await release('patch').ended).output).toContain('src/half-done.ts')
  rmSync(join(project, 'src/half-done.ts'))
  rmSync(join(folder, 'remote'), { recursive: true })
  expect((await release('patch').ended).output).toContain('git ls-remote has failed')
  // Holds for both runs above, since the build creates `dist` before it writes anything.
  expect(existsSync(join(project, 'dist'))).toBe(false)
  expectUnchanged()
})

test('interrupted while it builds, it puts the version back', async () => {
  const { child, ended } = release('patch', { BUILD: 'takes long' })
  // The build writes `dist/built` last and then idles, so the signal surely arrives while the
  // build is still running.
  await vi.waitFor(() => expect(existsSync(join(project, 'dist/built'))).toBe(true), 20_000)
  child.kill('SIGINT')
  expect(await ended).toMatchObject({ code: 1, output: expect.stringContaining('Interrupted.') })
  expectUnchanged()
})

test('what users may have already stays, with what is left to do', async () => {
  // The set-up arrives and only `latest.yml` is refused. From this point the new version stays in
  // place, whereas a refused set-up puts everything back.
  const { code, output } = await release('2.0.0-beta', { REFUSED: 'latest.yml' }).ended
  expect(code).toBe(1)
  const left = output.slice(output.indexOf('What is left to do'))
  // The pattern takes commands that are indented by two spaces, and their order counts: the upload
  // that failed comes first, then commit, tag and push.
  expect(left.match(/^ {2}(scp|git \w+)/gm)).toEqual(['  scp', '  git commit', '  git tag', '  git push'])
  expect(JSON.parse(read('package.json')).version).toBe('2.0.0-beta')
})
