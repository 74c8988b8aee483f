/*
 * Runs real commands through a started application and checks their answers, their live output and
 * which processes are left. Most tests share one application; those that end it, take over its
 * page or need another environment start their own. A command carries a `sleep` of unusual length,
 * which `living` then looks for among the processes of the whole system. The platform decides
 * which tests run: most need bash, some need Windows, and a few run on both.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test as testAnywhere } from 'vitest'
import { type Application, connect, startApplication } from '#tests/support/application.ts'
import { AS_MAC } from '#tests/support/mac.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application

beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

const isWindows = process.platform === 'win32'
/** Most commands are written for bash. */
const test = testAnywhere.runIf(!isWindows)
const testOnWindows = testAnywhere.runIf(isWindows)

/** Every command of these tests sleeps for a time of its own, by which its processes can be found. */
let seconds = 3000 + (process.pid % 1000) * 10
/**
 * A process id of 12345 begins at 3000 + 345 * 10 = 6450, and each call adds one. At 3,000 seconds
 * or more no sleep runs out during a test, so one that is gone has been ended.
 */
const nextSleep = () => `sleep ${seconds++}`

/**
 * A row also matches when the text is part of a shell's own command, so a shell that is left
 * behind counts as well. Rows with `Z` have ended and only wait for their parent to collect them.
 */
const living = (sleep: string) =>
  execFileSync('ps', ['-A', '-o', 'stat=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((row) => row.includes(sleep) && !row.startsWith('Z'))

test.each([
  [
    'its exit code and both outputs',
    'echo out; echo err >&2; exit 3',
    { exitCode: 3, stdout: 'out\n', stderr: 'err\n' },
  ],
  [
    'what only bash understands',
    'set -o pipefail; [[ bash == b* ]] && cat <(echo it); (exit 4) | cat',
    { exitCode: 4, stdout: 'it\n', stderr: '' },
  ],
  ['the signal that ended it', 'kill -9 $$', { exitCode: 137, stdout: '', stderr: '' }],
  [
    'no more than the first characters',
    `head -c 60000 /dev/zero | tr '\\0' x; head -c 12000 /dev/zero | tr '\\0' y >&2`,
    { exitCode: 0, stdout: 'x'.repeat(50_000), stderr: 'y'.repeat(10_000) },
  ],
  [
    'text with a tenth of control characters',
    `printf 'aaaaaaaaa\\001'`,
    { exitCode: 0, stdout: 'aaaaaaaaa\u0001', stderr: '' },
  ],
  [
    'letters that are bold because they are printed twice',
    `printf 'N\\bNA\\bA'`,
    { exitCode: 0, stdout: 'N\bNA\bA', stderr: '' },
  ],
  [
    'a text that begins in the middle of a letter',
    `printf 'n’a pas été trouvé' | tail -c 20`,
    { exitCode: 0, stdout: '\ufffda pas été trouvé', stderr: '' },
  ],
  [
    'a notice for anything else',
    `printf 'aaaaaaaa\\001'; head -c 60000 /dev/zero`,
    { exitCode: 0, stdout: '[Binary or non-text output, 60009 bytes — content omitted]', stderr: '' },
  ],
])('a command answers %s', async (_name, command, result) => {
  // One control character in ten still passes as text, and so do two backspaces among six
  // characters. The notice counts everything printed, 9 + 60,000 bytes. Output and errors have
  // limits of their own, 50,000 and 10,000 characters.
  expect(await app.invoke('ShellService.execCommand', { command })).toEqual(result)
})

/**
 * The empty output matters as much as the message: not even the first line of a refused command
 * may have run.
 */
const NOT_RUN = { exitCode: 1, stdout: '', stderr: '', error: expect.stringContaining('Nothing was run') }

// In `cmd`, `&` runs one command after the other, so `exit 3` comes last and gives the code. The
// brackets keep the space before `&` out of what `echo` prints. In the last case the pieces arrive
// 100 ms apart and end inside letters, so the unfinished bytes of one have to wait for the next.
testOnWindows.each([
  ['runs as it stands', '(echo one) & (echo two) & exit 3', { exitCode: 3, stdout: 'one\r\ntwo\r\n' }],
  ['may begin and end with a line break', '\r\n  echo one\r\n\n', { exitCode: 0, stdout: 'one\r\n' }],
  [
    'runs all of its lines',
    'if exist none echo none\necho one\r\ncd ..\nexit 3',
    { exitCode: 3, stdout: 'one\r\n' },
  ],
  [
    'with a quoted text of several lines is refused as a whole',
    'git commit -m "Tidy up\n\ndel /q *.log"',
    NOT_RUN,
  ],
  [
    'may print Chinese in the old encoding, in pieces and beside other lines',
    `"${process.execPath}" -e "for (const [at, hex] of ['e4b8', 'ad0ab4edce', 'f30a'].entries()) setTimeout(() => process.stdout.write(Buffer.from(hex, 'hex')), at * 100)"`,
    { exitCode: 0, stdout: '中\n错误\n' },
  ],
])('on Windows a command %s', async (_name, command, result) => {
  expect(await app.invoke('ShellService.execCommand', { command })).toMatchObject(result)
})

testOnWindows('on Windows a stop ends what a command has started', async () => {
  let printed = ''
  const end = app.on('ShellService.commandOutput', ({ chunk }) => {
    printed += chunk
  })
  const command = `"${process.execPath}" -e "console.log(process.pid); setInterval(String, 1e6)"`
  const answer = app.invoke('ShellService.execCommand', { command, execId: 'run' })
  // The white space after the digits shows that the whole process id has arrived, not just its
  // beginning.
  await expect.poll(() => printed, SOON).toMatch(/^\d+\s/)
  app.send('ShellService.abortCommand', { execId: 'run' })
  expect(await answer).toMatchObject({ exitCode: 1, stderr: '\n[Stopped by the user]' })
  // Signal 0 ends nothing and only asks whether the process exists; `ESRCH` means that it does
  // not.
  expect(() => process.kill(Number(printed), 0)).toThrow('ESRCH')
  end()
})

// Such failures are answered, not thrown, and their reason stands in `error`, apart from what a
// command prints.
testAnywhere.each([
  [
    'a missing folder',
    { command: 'true', cwd: '/no/such/folder' },
    'The working folder does not exist: /no/such/folder',
  ],
  ['a command that no system takes', { command: 'echo \0' }, expect.stringContaining('null bytes')],
])('%s is answered as a failure', async (_name, request, error) => {
  expect(await app.invoke('ShellService.execCommand', request)).toEqual({
    exitCode: 1,
    stdout: '',
    stderr: '',
    error,
  })
})

test('output arrives live in the order of its printing, and its characters whole, however they are cut', async () => {
  const chunks: string[] = []
  const end = app.on(
    'ShellService.commandOutput',
    ({ execId, chunk }) => execId === 'run' && chunks.push(chunk),
  )
  // The first two pieces are halves of one letter, printed by separate commands with a pause
  // between them. The last goes to the error output, so the answer keeps it apart while the live
  // chunks have it in its place.
  const pieces = [`'\\344\\275'`, `'\\240'`, '好', '！>&2']
  const command = `${pieces.map((piece) => `printf ${piece}; sleep 0.001; `).join('')}sleep 0.1`
  const answer = await app.invoke('ShellService.execCommand', { command, execId: 'run' })
  end()
  // The chunks are compared joined, since timing decides where one ends and the next begins.
  expect([answer, chunks.join('')]).toEqual([{ exitCode: 0, stdout: '你好', stderr: '！' }, '你好！'])
})

test('a command that leaves a server in the background is over, and the server goes on', async () => {
  const sleep = nextSleep()
  const command = `${sleep} & echo started`
  // The sleep inherits the command's output and holds it open. Waiting for that output to close
  // would run into the time-out instead of answering with 0.
  expect(await app.invoke('ShellService.execCommand', { command, timeout: 10_000 })).toMatchObject({
    exitCode: 0,
    stdout: 'started\n',
  })
  expect(living(sleep)).not.toEqual([])
})

// Each case escapes a simpler way of stopping. `setsid` and `timeout` leave the command's process
// group, so a signal to that group misses them. `trap '' TERM` is inherited by the children, which
// then need a harder signal. Output sent to `/dev/null` means that a closed pipe does not prove
// the end.
test.each([
  ['a list', (sleep: string) => `${sleep}; echo x`],
  ['a pipeline', (sleep: string) => `${sleep} | cat`],
  ['a child in the background', (sleep: string) => `${sleep} & wait`],
  ['what ignores the request to end', (sleep: string) => `trap '' TERM; ${sleep}; ${sleep}`],
  [
    'a child that keeps no output open',
    (sleep: string) => `sh -c "trap '' TERM; ${sleep}; ${sleep}" >/dev/null 2>&1; true`,
  ],
  ['a process group inside the command', (sleep: string) => `timeout 4000 ${sleep}; true`],
  ['what has left the command’s session', (sleep: string) => `setsid --fork ${sleep}; sleep 3000`],
  ['what has left it and lost its parent', (sleep: string) => `(setsid ${sleep} &); sleep 3000`],
  [
    'what is started in answer to the request to end',
    (sleep: string) => `trap 'setsid --fork ${sleep}; exit' TERM; ${sleep} & wait; wait`,
  ],
])('a stop ends %s', async (_name, commandWith) => {
  const sleep = nextSleep()
  const execId = sleep
  const answer = app.invoke('ShellService.execCommand', { command: `echo up; ${commandWith(sleep)}`, execId })
  await expect.poll(() => living(sleep), SOON).not.toEqual([])
  app.send('ShellService.abortCommand', { execId })
  expect(await answer).toEqual({ exitCode: 1, stdout: 'up\n', stderr: '\n[Stopped by the user]' })
  // Checked once, without polling: the answer to a stopped command may arrive only when its
  // processes have ended.
  expect(living(sleep)).toEqual([])
})

test('a stop in the moment in which a command begins ends it', async () => {
  // This first command waits for the user's PATH, so that those below begin at once.
  await app.invoke('ShellService.execCommand', { command: 'true' })
  const sleep = nextSleep()
  const answers = Array.from({ length: 12 }, (_, index) => {
    const execId = `${sleep} ${index}`
    const answer = app.invoke('ShellService.execCommand', { command: `${sleep}; echo x`, execId })
    // Sent without waiting for any sign of a start, so that the twelve stops can meet their
    // commands at different stages of beginning.
    app.send('ShellService.abortCommand', { execId })
    return answer
  })
  const stopped = { exitCode: 1, stdout: '', stderr: '\n[Stopped by the user]' }
  expect(await Promise.all(answers)).toEqual(answers.map(() => stopped))
  expect(living(sleep)).toEqual([])
})

test('a time-out ends the command too, and says so', async () => {
  const sleep = nextSleep()
  // Were only the sleep ended, the shell would go on to `echo x` and finish with 0. The empty
  // output shows that the shell was stopped too.
  expect(await app.invoke('ShellService.execCommand', { command: `${sleep}; echo x`, timeout: 300 })).toEqual(
    { exitCode: 1, stdout: '', stderr: '\n[Stopped: it ran longer than 300 ms]' },
  )
  expect(living(sleep)).toEqual([])
})

test.concurrent('a command does not outlive the page that waits for it', async ({ expect }) => {
  const host = await startApplication()
  const sleep = nextSleep()
  const answer = host.invoke('ShellService.execCommand', { command: `${sleep}; echo x`, execId: sleep })
  await expect.poll(() => living(sleep), SOON).not.toEqual([])
  // A second connection takes the place of the first, whose open call is then rejected. This would
  // cut off the shared application's page, hence a host of its own.
  const nextPage = connect(host.address)
  const answered = nextPage.invoke('AppInfo.ping')
  await expect(answer).rejects.toThrow('another window')
  await expect.poll(() => living(sleep), SOON).toEqual([])
  await answered
  nextPage.close()
  await host.close()
})

// After `SIGKILL` the host can run no more code, so the end of its commands cannot depend on its
// own cleaning up.
test.concurrent.for([
  ['quits', 'SIGTERM'],
  ['crashes', 'SIGSEGV'],
  ['is killed', 'SIGKILL'],
  ['quits on a Mac', 'SIGTERM', AS_MAC],
] as const)('nothing is left of any command when the host %s', async ([_name, signal, env], { expect }) => {
  const host = await startApplication(env && { env })
  const sleep = nextSleep()
  // This call is still open when the host dies; its rejection is expected and must not fail the
  // run.
  void host.invoke('ShellService.execCommand', { command: `${sleep}; echo x` }).catch(() => undefined)
  await host.invoke('ShellService.execCommand', { command: `${sleep} >/dev/null 2>&1 &` })
  // No Mac has `setsid`.
  if (!env)
    await host.invoke('ShellService.execCommand', { command: `setsid --fork ${sleep} >/dev/null 2>&1` })
  await host.invoke('ProcessManager.spawnProcess', { command: `trap '' TERM; ${sleep}; ${sleep}` })
  // Shells count too: two rows for the waiting command, one for the sleep in the background and
  // two for the spawned process make five. `setsid` adds another where it exists.
  await expect.poll(() => living(sleep).length, SOON).toBeGreaterThan(4)
  host.process.kill(signal)
  await expect.poll(() => living(sleep), SOON).toEqual([])
  await host.close()
})

test.concurrent.for([
  ['the host quits', (host: Application) => host.process.kill('SIGTERM')],
  ['the host is killed', (host: Application) => host.process.kill('SIGKILL')],
  [
    'the conversation is deleted',
    (host: Application) => host.invoke('ProcessManager.killProcess', { id: 'proc-1', sparesWindows: true }),
  ],
] as const)(
  'a program that an agent has opened for the user stays when %s',
  async ([_name, end], { expect }) => {
    // In each case the spawned process is the first of a new host, which is why the third can name
    // it `proc-1`. `DISPLAY` points to the screen behind `X7001`; `X7002` stands for one that the
    // user does not see.
    const host = await startApplication({ env: { DISPLAY: ':7001' } })
    const windows: Socket[] = []
    const [screen, hiddenScreen] = [1, 2].map(() => createServer((window) => windows.push(window)))
    const place = join(await mkdtemp(join(tmpdir(), 'screen-')), '.X11-unix')
    await mkdir(place)
    screen?.listen(join(place, 'X7001'))
    hiddenScreen?.listen(join(place, 'X7002'))
    // Two marks sort the processes: what carries `sleep` has to end, and what carries `letter` has
    // to stay.
    const [sleep, letter] = [nextSleep(), nextSleep()]
    const program = (name: string, mark: string) =>
      `require("net").connect("${place}/${name}").on("error", () => 0).on("connect", () => console.log("open")) // ${mark}`
    // Like an office program, whose window belongs to a child that ends with its parent.
    const starter = `const child = require("child_process").spawn(process.execPath, ["-e", process.env.PROGRAM], { stdio: "inherit" })
    process.on("SIGTERM", () => { child.kill(); process.exit() }) // ${letter}`
    // Like a development server, which opens its page in a browser.
    const server = `require("child_process").spawn(process.execPath, ["-e", process.env.PROGRAM], { detached: true, stdio: "ignore" })
    setInterval(String, 1e6) // ${sleep}`
    await host.invoke('ProcessManager.spawnProcess', {
      command: `export PROGRAM='${program('X7001', letter)}'
        node() { "${process.execPath}" -e "$1"; }
        ${sleep} & setsid ${sleep} & node '${program('X7002', sleep)}' & node '${server}' & node '${starter}'`,
    })
    // One connection comes from the program on the hidden screen, one from the page that the
    // server opens and one from the child of the starter.
    await expect.poll(() => windows.length, SOON).toBe(3)
    await expect.poll(() => living(sleep).length, SOON).toBeGreaterThan(1)
    await end(host)
    // The outer shell carries both marks, since its text contains `PROGRAM`, and is left out here.
    await expect.poll(() => living(sleep).filter((row) => !row.includes(letter)), SOON).toEqual([])
    expect(living(letter).filter((row) => row.includes('X7001'))).not.toEqual([])
    // The open connection is all that keeps these programs running, so closing it lets them end by
    // themselves.
    for (const window of windows) window.destroy()
    await expect.poll(() => living(letter), SOON).toEqual([])
    hiddenScreen?.close()
    screen?.close()
    await host.close()
  },
)

test('what is stopped while the user’s shell still thinks about its PATH ends at once', async () => {
  // The profile sleeps for 4 seconds and the limit below is 3.5, so the test passes only if no
  // stop waits for the profile. An abort, a time-out and `killProcess` are each tried in that
  // state.
  const host = await startApplication({
    env: { SHELL: '/bin/bash', TERM: '' },
    files: { '../.bash_profile': 'sleep 4' },
  })
  const ended: string[] = []
  host.on('ProcessManager.processOutput', ({ data }) => ended.push(data))
  const started = performance.now()
  const { id } = await host.invoke('ProcessManager.spawnProcess', { command: 'echo x' })
  const answers = [
    host.invoke('ShellService.execCommand', { command: 'echo x', execId: 'run' }),
    host.invoke('ShellService.execCommand', { command: 'echo x', timeout: 100 }),
  ]
  host.send('ShellService.abortCommand', { execId: 'run' })
  await host.invoke('ProcessManager.killProcess', { id })
  expect(await Promise.all(answers)).toMatchObject([
    { exitCode: 1, stdout: '' },
    { exitCode: 1, stdout: '' },
  ])
  // The notice is all that the process may put out; an `x` would mean that it ran after its stop.
  await expect.poll(() => ended).toEqual(['\n[Process stopped by user]\n'])
  expect(performance.now() - started).toBeLessThan(3500)
  await host.close()
})

// The second value is how many first commands may run without the user's PATH. A greeting in the
// profile must not be taken for part of that PATH.
test.each([
  ['echo welcome', 0],
  // A shell takes this long on a machine that has just been switched on.
  ['sleep 6', 1],
])(
  'programs of the user’s own shell are found when the application was not started from it: %s',
  async (profile, lost) => {
    const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
    const folder = join(home, '.local/bin')
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'greet'), '#!/bin/sh\necho hello\n', { mode: 0o755 })
    await writeFile(join(home, '.bash_profile'), `${profile}\nexport PATH="$HOME/.local/bin:$PATH"\n`)
    const own = fileURLToPath(new URL('../../../node_modules/.bin', import.meta.url))
    // Imitates a start through npm, which puts the project's programs on the PATH and sets
    // variables of its own.
    const env = { SHELL: '/bin/bash', PATH: `${own}:/usr/bin:/bin`, TERM: '', npm_config_prefix: own }
    const host = await startApplication({ home, env })
    // `greet` needs the profile's PATH, while `command -v vitest` prints a path only if npm's
    // folder is still on it. The dot marks an empty variable, so `hello\n.\n` proves all three at
    // once.
    const command = 'greet; command -v vitest; echo "$npm_config_prefix."'
    const run = () => host.invoke('ShellService.execCommand', { command })
    // Commands do not wait for ever for the shell: the first ones run without its PATH.
    for (let index = 0; index < lost; index++) expect((await run()).stdout).toBe('.\n')
    // The variables that npm set when it started the application are gone.
    await expect.poll(run, SOON).toEqual({ exitCode: 0, stdout: 'hello\n.\n', stderr: '' })
    await host.close()
  },
)
