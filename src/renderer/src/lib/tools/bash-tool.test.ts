/*
 * Runs the Bash tool against a started application with real processes, and looks at the answer
 * for the model, at the output and the background processes in the agent store, and at what stays
 * alive on the machine. The calls made through `start` share one application and the conversation
 * `session`, so background processes and notes about ended commands can outlive the test that
 * caused them. The last table starts no process and only asks `isLikelyLongRunningCommand` about
 * command lines.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { GO_ON, nodeCommand } from '#tests/support/node-command.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { isLikelyLongRunningCommand } from './long-running-command.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

const isWindows = process.platform === 'win32'
/** For tests that need bash, a list of processes or links, which Windows lacks. */
const testOutsideWindows = test.runIf(!isWindows)

let app: Application
let ipc: ToolContext['ipc']
let store: typeof import('../../stores/agent-store.ts').useAgentStore
let bash: ToolHandler
/**
 * Makes the id of each call unique, and also keeps the sleep times of the stop tests apart.
 */
let calls = 0

beforeAll(async () => {
  app = await startApplicationForPage()
  ipc = (await import('../../base/ipc/ipc-client.ts')).ipcClient
  store = (await import('../../stores/agent-store.ts')).useAgentStore
  bash = (await import('./bash-tool.ts')).bashHandler
  await store.getState().initBackgroundProcessTracking()
  // Stands in for a known server: it has the name `nodemon`, and runs any script.
  const node = `"${process.execPath}"`
  // Both scripts pass their arguments on to node. In the shell script, `exec` puts node in the
  // place of the shell, so no extra process stays between them, and the mode makes the file
  // executable.
  if (isWindows) writeFileSync(join(app.home, 'nodemon.cmd'), `@${node} %*`)
  else writeFileSync(join(app.home, 'nodemon'), `#!/bin/sh\nexec ${node} "$@"`, { mode: 0o755 })
})
afterAll(() => app.close())

/**
 * The name makes the tool take the command for one that goes on, whatever the script does. The
 * script stands in double quotes, so it must contain none itself.
 */
const server = (script: string) => `${isWindows ? '' : './'}nodemon -e "${script}"`

/**
 * Begins a call and returns without waiting for it. The call is put into the store first, because
 * its output is found there by its id. `answer` is the parsed JSON of the result, whether the
 * handler gives a bare text or an object with `content`.
 */
function start(input: Record<string, unknown>) {
  const id = `call-${++calls}`
  const outputs: unknown[] = []
  store.getState().addToolCall('session', { id, name: 'Bash', input, status: 'running' })
  // The store also tells of changes that leave this output as it was, so an output is noted only
  // when it differs from the last one.
  const unsubscribe = store.subscribe(() => {
    const output = store
      .getState()
      .sessionToolCallsCache.session?.executed.find((call) => call.id === id)?.output
    if (output !== undefined && output !== outputs.at(-1)) outputs.push(output)
  })
  const stop = new AbortController()
  const context = {
    sessionId: 'session',
    workingFolder: app.home,
    currentToolUseId: id,
    signal: stop.signal,
    ipc,
  }
  // The output is no longer noted once the call has answered, even if its command goes on in the
  // background.
  const answer = bash.execute(input, context).finally(unsubscribe)
  return {
    id,
    outputs,
    stop,
    answer: answer.then((answer) => JSON.parse(String(Object(answer).content ?? answer))),
  }
}

test('output shows while a command runs, and its end is noticed at once', { retry: 3 }, async () => {
  // After 500 ms this prints `two`, and 50 ms later the time, just before the process ends.
  // Setting `process.exitCode` lets the timer still fire, which `process.exit` would not.
  const end = "console.error('two'); setTimeout(() => console.log(Date.now()), 50); process.exitCode = 3"
  const { outputs, answer } = start({
    command: nodeCommand(`console.log('one'); setTimeout(() => { ${end} }, 500)`),
  })
  const { stdout, ...result } = await answer
  expect(Date.now() - Number(stdout.split('\n')[1])).toBeLessThan(300)
  expect(result).toEqual({ exitCode: 3, stderr: 'two\n' })
  expect(outputs[0]).toBe('one\n')
  // The store joins both streams in the order in which they arrive, while the answer keeps them
  // apart. `slice(4)` cuts `one` and its line break from stdout, which leaves the printed time.
  expect(outputs.at(-1)).toBe(`one\ntwo\n${stdout.slice(4)}`)
  expect(store.getState().foregroundShellExecByToolUseId).toEqual({})
})

test('a command that prints without pause changes the screen some sixteen times a second', async () => {
  const { outputs, answer } = start({
    command: nodeCommand(
      'let i = 0; setInterval(() => { console.log(++i); if (i === 150) process.exit() }, 5)',
    ),
  })
  const started = performance.now()
  await answer
  expect(outputs.length).toBeGreaterThan(5)
  // The limit follows the real duration: a run of 900 ms may have fewer than 900 / 60 + 3 = 18
  // changes, although 150 lines are printed.
  expect(outputs.length).toBeLessThan((performance.now() - started) / 60 + 3)
})

testOutsideWindows.each(['the run', 'the card'])(
  'a stop of %s ends the command with its children',
  async (whose) => {
    // The odd time marks this sleep in the list of all processes. With the process id 1234 and 9
    // calls so far it is `sleep 7234.9`.
    const sleep = `sleep ${7000 + (process.pid % 1000)}.${calls}`
    const { id, outputs, stop, answer } = start({ command: `echo up; ${sleep} | cat` })
    // Waits for the first output, so that the stop meets a command that is already running.
    await vi.waitFor(() => expect(outputs).toEqual(['up\n']), SOON)
    if (whose === 'the run') stop.abort()
    else store.getState().abortForegroundShellExec(id)
    expect(await answer).toEqual({ exitCode: 1, stdout: 'up\n', stderr: '\n[Stopped by the user]' })
    expect(execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })).not.toContain(sleep)
  },
)

testOutsideWindows.each([false, true])(
  'a stop in the moment in which it begins ends it too, in the background: %s',
  async (isBehind) => {
    // Because of the `; true` below, the shell still has work after the sleep and cannot turn
    // itself into it. The sleep is thus a child that has to be ended as well.
    const sleep = `sleep ${8000 + (process.pid % 1000)}.${calls}`
    const { stop, answer } = start({ command: `${sleep}; true`, run_in_background: isBehind })
    // Nothing is awaited since the call was made, so the stop falls into its very beginning.
    stop.abort()
    expect(JSON.stringify(await answer)).toMatch(/stopped by (the )?user/i)
    const living = () => execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })
    await vi.waitFor(() => expect(living()).not.toContain(sleep), SOON)
  },
)

test('a time-out and a cut output say so', async () => {
  expect(await start({ command: nodeCommand(GO_ON), timeout: 200 }).answer).toMatchObject({
    exitCode: 1,
    stderr: '\n[Stopped: it ran longer than 200 ms]',
  })
  // With its line break the output has 60,001 characters, more than the 50,000 that `stdout` may
  // hold, so a note comes with it.
  const { stdout, note } = await start({ command: nodeCommand("console.log('x'.repeat(60000))") }).answer
  expect([stdout.length, note]).toEqual([50_000, expect.stringContaining('beginning')])
  // The failure stands in the last line, which a cut after the beginning would lose. The numbers
  // up to 20,000 alone take 108,894 characters with their line breaks, so the note has to carry
  // the end.
  const count = (end: number) =>
    nodeCommand(
      `console.log(Array.from({ length: ${end} }, (_, i) => i + 1).join('\\n') + '\\n2 tests have failed'); process.exitCode = 1`,
    )
  const build = await start({ command: count(20_000) }).answer
  expect(build).toMatchObject({ exitCode: 1, note: expect.stringMatching(/\n20000\n2 tests have failed\n$/) })
  // These are nearly two million characters. The end must survive however much was printed before
  // it.
  const endless = await start({ command: count(300_000) }).answer
  expect(endless.note).toMatch(/\n300000\n2 tests have failed\n$/)
})

test('a server goes to the background, and the answer tells how it began', async () => {
  const command = server(`console.log('up'); ${GO_ON}`)
  // Without its "&": if the shell itself put the server into the background, nobody could stop it.
  const { id, answer } = start({ command: `${command} &`, description: 'Starts it' })
  const { processId, ...result } = await answer
  expect(result).toEqual({ stdout: 'up\n', note: expect.stringContaining('goes on in the background') })
  // `command` is the text without the `&`, so the store must hold it with that sign taken off.
  const known = { command, cwd: app.home, status: 'running', toolUseId: id, description: 'Starts it' }
  expect(store.getState().backgroundProcesses[processId]).toMatchObject(known)
  // An agent ends a server like this before it starts it anew.
  const [, end] = / "(.+)" ends it\.$/.exec(result.note) ?? []
  // The note quotes a command that ends the server. It is run here exactly as quoted, through the
  // same tool.
  const stopped = await start({ command: end }).answer
  expect(stopped.exitCode).toBe(0)
  await vi.waitFor(
    () => expect(store.getState().backgroundProcesses[processId]?.status).not.toBe('running'),
    SOON,
  )

  // Without PYTHONUNBUFFERED, programs in Python keep their output to themselves.
  const script = "console.error('port', process.env.PYTHONUNBUFFERED, 'taken'); process.exitCode = 3"
  // Although it is sent to the background, this script ends at once, so the answer already has its
  // exit code. What it wrote to stderr is found in `stdout`, as a background command has one
  // joined output.
  const { meanwhile, ...failed } = await start({ command: nodeCommand(script), run_in_background: true })
    .answer
  expect(failed).toEqual({
    exitCode: 3,
    processId: expect.any(String),
    stdout: 'port 1 taken\n\n[Process exited with code 3]\n',
  })
  // Either of the two results may tell how the server ended. On Windows a stopped process has only an exit code.
  expect(`${stopped.meanwhile}${meanwhile}`).toContain(isWindows ? 'exit code 1' : 'was stopped')
  // The name is that of a server, but `force_foreground` wins: the answer has the exit code and
  // separate streams, and no `processId`.
  const forced = { command: server("console.log('here')"), force_foreground: true }
  expect(await start(forced).answer).toEqual({ exitCode: 0, stdout: 'here\n', stderr: '' })
})

// The doubled backslashes keep each line break as an escape until node reads the script. A real
// one would break the string in single quotes.
test.each([
  ['npm', '\\n> app@1.0.0 dev\\n> vite\\n\\n'],
  ['yarn', 'yarn run v1.22.22\\nwarning package.json: No license field\\n$ vite\\n'],
])('what %s says before a script does not tell how it began', async (_name, said) => {
  // The script prints the lines of the package manager at once and its own only after two seconds.
  // An answer that took the former for the beginning would miss both the taken port and the ready
  // server.
  const begin = (then: string) =>
    start({ command: server(`process.stdout.write('${said}'); setTimeout(() => { ${then} }, 2000)`) }).answer
  // `> Ready` starts like a line of npm but comes from the script, so it must count as output.
  const [failed, running] = await Promise.all([
    begin("console.log('port taken'); process.exitCode = 1"),
    begin(`console.log('> Ready'); ${GO_ON}`),
  ])
  expect(failed).toMatchObject({ exitCode: 1, stdout: expect.stringContaining('port taken') })
  expect(running).toMatchObject({ stdout: expect.stringMatching(/> Ready\n$/), note: expect.any(String) })
})

test('what goes on in the background can be read on, and its end is told once, with the next command', async () => {
  const { takeEndedCommands } = await import('./ended-commands.ts')
  // Taking the notes also clears them, so this removes what earlier tests have left in the same
  // conversation.
  takeEndedCommands('session')
  const end = "console.log('2 errors'); process.exitCode = 1"
  const command = server(`console.log('up'); setTimeout(() => { ${end} }, 2000)`)
  const { note } = await start({ command }).answer
  const [, log = ''] = /is in (\S+\.log);/.exec(note) ?? []
  const next = async () => (await start({ command: 'echo on' }).answer).meanwhile
  // The server has about two seconds to live, so there is nothing to tell yet.
  expect(await next()).toBeUndefined()
  // Each poll runs another command, and the first one to answer after the server's end carries the
  // note.
  await expect.poll(next, { timeout: 5000 }).toContain(`exit code 1; what it printed is in ${log}.`)
  expect(readFileSync(log, 'utf8')).toBe('up\n2 errors\n')
  // That command has already taken the note, so nothing is left to be told twice.
  expect(takeEndedCommands('session')).toEqual([])
})

test('a command works in the folder that it names', async () => {
  mkdirSync(join(app.home, 'dist/js'), { recursive: true })
  const command = nodeCommand("console.log(fs.readdirSync('.').join())")
  // A relative folder counts from the working folder, so both names lead to the same place.
  for (const cwd of ['dist', join(app.home, 'dist')])
    expect(await start({ command, cwd }).answer).toMatchObject({ exitCode: 0, stdout: 'js\n' })
  expect(await start({ command, cwd: 'gone' }).answer).toMatchObject({
    error: expect.stringContaining('gone'),
  })
})

testOutsideWindows('a question names the folder in which a command runs, wherever links lead', async () => {
  const workingFolder = join(app.home, 'opened')
  // The links below make `opened` lead to `kept`, `kept/out` to the `dist` beside it, and
  // `kept/short` to `kept/src`. The folder `dist` comes from the test before this one.
  mkdirSync(join(app.home, 'kept/src/js'), { recursive: true })
  symlinkSync('kept', workingFolder)
  symlinkSync('../dist', join(app.home, 'kept/out'))
  symlinkSync('src', join(app.home, 'kept/short'))
  const context = { workingFolder, signal: new AbortController().signal, ipc }
  const named = ['out', 'out/gone', 'short/js', join(workingFolder, 'src'), app.home, undefined]
  // Links are followed, but what lies inside the working folder is named by that folder's own
  // path: `short/js` becomes `opened/src/js` and not `kept/src/js`. `out` leads outside and gives
  // `dist`. The missing end of `out/gone` is kept, and without a `cwd` the working folder is the
  // answer.
  expect(await Promise.all(named.map((cwd) => bash.findFolder?.({ cwd }, context)))).toEqual([
    join(app.home, 'dist'),
    join(app.home, 'dist/gone'),
    join(workingFolder, 'src/js'),
    join(workingFolder, 'src'),
    app.home,
    workingFolder,
  ])
})

testOutsideWindows(
  'git does not wait for the editor of its user, and takes each that a command names',
  async () => {
    const git = 'git -c user.name=a -c user.email=a@b'
    // This editor is a `sed` that replaces the first line of the commit message, so the log shows
    // which editor git has run.
    const name = (editor: string) => `"sed -i '1s/.*/${editor}/'"`
    // The global editor would sleep for a minute and then fail. The first amend names no editor
    // and must keep the message `first`; the next two name one through `EDITOR` and through `-c
    // core.editor`, and each changes the title.
    const command = [
      'git config --global core.editor "sleep 60; false" && git init -q editors && cd editors',
      `${git} commit --allow-empty -qm first`,
      `${git} commit --allow-empty -q --amend; git log --format=%s`,
      `EDITOR=${name('of the command')} ${git} commit --allow-empty -q --amend; git log --format=%s`,
      `${git} -c core.editor=${name('of this call')} commit --allow-empty -q --amend; git log --format=%s`,
    ].join(' && ')
    const { stdout } = await start({ command }).answer
    expect(stdout).toBe('first\nof the command\nof this call\n')
  },
)

test('what its author has sent to the background can be watched and stopped', async () => {
  // This command does not use the server's name; its own `&` sends it to the background. It must
  // still get an entry in the store, through which it can be stopped.
  const { processId, note } = await start({ command: `${nodeCommand(`console.log('up'); ${GO_ON}`)} &` })
    .answer
  expect(note).toContain('goes on in the background')
  expect(store.getState().backgroundProcesses[processId]).toMatchObject({ status: 'running', output: 'up\n' })
  await store.getState().stopBackgroundProcess(processId)
  const { takeEndedCommands } = await import('./ended-commands.ts')
  // The agent is told who stopped the server. Otherwise it would start it again.
  await expect.poll(() => takeEndedCommands('session').join()).toContain('was stopped by the user')
})

test('colours are for the screen', async () => {
  // The escapes reach node unread and are printed as the codes for green and for the reset after
  // it.
  const green = (text: string) => `console.log('\\x1b[32m${text}\\x1b[0m')`
  expect(await start({ command: nodeCommand(green('ok')) }).answer).toEqual({
    exitCode: 0,
    stdout: 'ok\n',
    stderr: '',
  })
  const { note } = await start({ command: server(`${green('up')}; ${GO_ON}`) }).answer
  const [, log = ''] = /is in (\S+\.log);/.exec(note) ?? []
  // The log file is free of the codes too, so whoever reads it finds the bare text.
  expect(readFileSync(log, 'utf8')).toBe('up\n')
})

test('nothing is run for a blank command', async () => {
  // Two spaces count as blank. The tool answers with an exit code and a reason instead of failing.
  expect(await start({ command: '  ' }).answer).toEqual({ exitCode: 1, stderr: 'Missing command' })
})

// The first list goes on until it is stopped; the second ends by itself or only mentions such a
// command in a text, a comment or a file. Small differences decide: `dev:web:hot` goes on but
// `dev:web:build` ends, `tsc -w` watches but `jest -w 2` takes a number, and `docker compose up`
// stays while `-d` lets it return. A server behind `&` does not count when other commands follow
// it and end, but does when `wait` follows.
test.each([
  [
    true,
    [
      ['npm run dev', 'yarn start', 'bun dev', 'npm run dev:watch', 'cd a && PNPM serve'],
      ['npm --prefix web run dev', 'pnpm -C web dev', 'npm run --silent dev', 'sudo -E npm start'],
      ['npx vite dev', 'PORT=3 NAME="a b" ./node_modules/.bin/vite', 'bash -lc "cd a && npm start"'],
      ['webpack serve', 'webpack --mode development --watch', 'webpack-dev-server --watch', 'tsc --watch'],
      ['docker compose up', 'docker-compose \\\n up', 'kubectl logs pod -f', 'docker logs --follow a'],
      ['tail -F app.log', 'tail -n 50 -f app.log', 'nodemon server', '(cd a; npm start) | tee log 2>&1'],
      [
        'journalctl -fu nginx',
        'tail -fn 50 x',
        'docker logs -ft a',
        'npx serve',
        'tsc -w',
        'jest --watchAll',
      ],
      [
        'npm run dev:frontend',
        'yarn start:db',
        'pnpm serve:docs',
        'npm run watch:build',
        'npm run dev:web:hot',
        'npm run start-server',
        'yarn dev-server --port 80',
        'npm run dev:no-lint',
      ],
      ['next start', './manage.py runserver', 'php -S localhost:8000', 'ng serve', 'npm run watch'],
      ['uvicorn main:app --reload', 'python -m http.server 8000', 'python3 -u -m http.server'],
      ['npm run api & npm run dev & wait', 'cat > a <<EOF\nls\nEOF\nnpm start', 'ls # all\nnpm start'],
    ].flat(),
  ],
  [
    false,
    [
      ['', 'npm run develop', 'npm install', 'npm run build', 'vite build', 'webpack', 'npm i -g serve'],
      ['docker compose ps', 'docker compose up -d', 'docker build -f Dockerfile .', 'kubectl apply -f a'],
      ['kubectl logs pod', 'tail app.log', 'tail -n 5 a-f', 'python a.py', 'timeout 9 npm start'],
      ['cat nodemon.json', 'pkill nodemon', 'echo npm run dev', 'grep -r "npm run dev" .', 'ls # npm start'],
      ['git commit -m "a\nnpm start"', "cat > README.md <<'EOF'\nBegin with\nnpm run dev\nEOF\nls"],
      ['npm run dev > log 2>&1 & sleep 3; curl localhost:3000'],
      [
        'npm run dev:build',
        'npm run start:check',
        'yarn serve:build',
        'npm run dev-lint',
        'bun dev:web:build',
      ],
      ['jest -w 2', 'journalctl -u nginx --no-full', 'php artisan migrate', 'python manage.py migrate'],
      ['npm run dev -- --help', 'npx vite --version'],
    ].flat(),
  ],
])('commands that go on by themselves: %s', (goesOn, commands) => {
  // Keeps the commands that were judged wrongly, so a failure names all of them at once.
  expect(commands.filter((command) => isLikelyLongRunningCommand(command) !== goesOn)).toEqual([])
})
