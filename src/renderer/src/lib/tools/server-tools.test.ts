/*
 * Runs the tools of an agent over SSH on a server that the tests start, and holds them to what
 * they do locally. `beforeAll` sets up one server, one application and one `context`, which the
 * tests share, and `run` sends their calls through the tool registry. The first test replays
 * `CALLS` in a local and a remote folder and compares answers and files. The others cover running,
 * stopped and background commands, an older encoding, and a connection that changes its server.
 * That last one does not point the connection back, so tests that need the first server must stand
 * before it.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test as testAnywhere, vi } from 'vitest'
import { encodeText } from '#shared/encode-text.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ToolContext } from './tool-types.ts'

/** The SSH server of these tests runs on this machine, with the commands of Linux. */
const test = testAnywhere.runIf(process.platform !== 'win32')

/**
 * Types written as `typeof import` load nothing at run time, so the page's modules are first
 * loaded in `beforeAll`, once the application is up.
 */
let server: SshServer
let app: Application
let registry: typeof import('../agent/tool-registry.ts').toolRegistry
let store: typeof import('../../stores/agent-store.ts').useAgentStore
let context: ToolContext
let system: typeof import('../agent/prompt/agent-system.ts')

beforeAll(async () => {
  server = await startSshServer()
  app = await startApplicationForPage({ files: server.files })
  registry = (await import('../agent/tool-registry.ts')).toolRegistry
  store = (await import('../../stores/agent-store.ts')).useAgentStore
  const { ipcClient: ipc } = await import('../../base/ipc/ipc-client.ts')
  await (await import('./families.ts')).registerAllTools()
  // Asks the server for its system, as every run does before it begins.
  system = await import('../agent/prompt/agent-system.ts')
  system.followSystems()
  await system.findSystem(server.session)
  // `server.session` brings the working folder and the connection, so a call goes to the server
  // unless a test overrides them. Nothing aborts this signal.
  context = { ...server.session, sessionId: 'session', signal: new AbortController().signal, ipc }
  await writeFile(join(server.session.workingFolder, 'a.txt'), 'one\ntwo\n')
})
afterAll(() => Promise.all([app.close(), server.close()]))

/**
 * Fields in `more` win over `context`, even when undefined: `sshConnectionId: undefined` turns a
 * call into a local one. Text that begins with "[" or "{" is parsed as JSON and other text is
 * returned as it is, so a test that reads a file beginning with such a bracket would get the
 * parsed value, or an error.
 */
const run = async (name: string, input: Record<string, unknown>, more?: Partial<ToolContext>) => {
  const { content: answer } = await registry.execute(name, input, { ...context, ...more })
  return typeof answer === 'string' && /^[[{]/.test(answer) ? JSON.parse(answer) : answer
}

/** What an agent does in a folder. Names and contents are the ones that break command lines. */
const CALLS: [tool: string, input: Record<string, unknown>][] = [
  ['Write', { file_path: "src/it's $HOME.ts", content: 'const a = 1\r\nconst b = `中文`\n' }],
  ['Write', { file_path: '-rf', content: '' }],
  ['Edit', { file_path: "src/it's $HOME.ts", old_string: 'a = 1', new_string: 'a = $& "2"' }],
  ['Edit', { file_path: "src/it's $HOME.ts", old_string: 'not there', new_string: '' }],
  ['Read', { file_path: "src/it's $HOME.ts" }],
  ['Read', { file_path: "src/it's $HOME.ts", offset: 2, limit: 1 }],
  ['Read', { file_path: 'missing' }],
  ['Read', { file_path: 'src' }],
  ['Write', { file_path: 'src', content: '' }],
  ['LS', { path: '.' }],
  ['LS', { path: 'missing' }],
  ['Write', { file_path: 'bin/build me.ts', content: 'const B = 1' }],
  ['Write', { file_path: '.github/a.ts', content: 'const B = 1' }],
  ['Glob', { pattern: '**/*.ts' }],
  ['Glob', { pattern: 'bin/*' }],
  ['Glob', { pattern: 'src/**/*.ts' }],
  ['Glob', { pattern: '*.{ts,md}' }],
  ['Grep', { pattern: '\\bB = |foo\\d', include: '*.ts' }],
  ['Grep', { pattern: 'b', include: '!*.md' }],
  ['Grep', { pattern: 'b', include: '**/bin/*' }],
  [
    'Bash',
    { command: "mkdir many; seq 300 > many/a-b; seq 300 > many/a; printf '\\xd3\\xc3 foo;\\r\\n' > 'c:1:d'" },
  ],
  ['Bash', { command: "printf 'Müller \\xff\\n' > 'one broken byte'" }],
  ['Grep', { pattern: 'ller' }],
  ['Bash', { command: 'mkdir -p many/secret node_modules; chmod 0 many/secret' }],
  ['Glob', { pattern: 'many/**' }],
  ['Grep', { pattern: 'foo;$' }],
  ['Grep', { pattern: '\\s+FOO' }],
  ['Bash', { command: 'chmod 700 many/secret' }],
  ['Grep', { pattern: '^19', path: 'many' }],
  ['Grep', { pattern: '299', path: 'many/a' }],
  ['Grep', { pattern: '^$' }],
  [
    'Bash',
    {
      command: "mkdir texts; cd texts; (echo %PDF-1.7; seq 100000) > 'a b.PDF'; echo > c.docx; echo > d.txt",
    },
  ],
  ['Grep', { pattern: '7', path: 'texts' }],
  ['Grep', { pattern: '7', path: 'texts/a b.PDF' }],
  ['Grep', { pattern: '7', include: 'texts/*.txt' }],
  ['Read', { file_path: 'texts/a b.PDF' }],
  ['Glob', { pattern: '*', path: 'missing' }],
  ['LS', { path: 'many/a' }],
  ['Grep', { pattern: '(' }],
  ['Grep', { pattern: 'x', path: 'missing' }],
  ['Bash', { command: "pwd; echo \"it's\" >&2; printf '%s' 中文 > 'b c'; [[ -f ./-rf ]] && exit 3" }],
  ['Bash', { command: 'rm -- -rf; cat missing' }],
  ['Bash', { command: 'head -c 300 /dev/zero; kill -TERM $$' }],
]

// The folder's own name is part of the test, as it ends up in paths and commands: a quote, a
// leading dash, something a shell would run, and a plain name for comparison.
test.each(["it's", '-rf', '中文 $(x)', 'workspace'])(
  'in %s an agent gets the same answers as here, and leaves the same files',
  async (name) => {
    const here = join(app.home, name)
    const there = join(server.home, name)
    await Promise.all([here, there].map((folder) => mkdir(folder)))
    const { sshConnectionId } = server.session
    // The server resolves "~" to its real path, because the answers name files by that path and it
    // has to be found in them to be replaced.
    const answer = await context.ipc.invoke('SshService.realPath', {
      connectionId: sshConnectionId,
      path: `~/${name}`,
    })
    const path = answer.error === undefined ? answer.path : answer.error
    const remote = { workingFolder: path, sshConnectionId }
    const places = [
      { folder: here, context: { workingFolder: here, sshConnectionId: undefined } },
      { folder: path, context: remote },
    ]
    // The calls run one after another, since later ones need the files of earlier ones: "many/a"
    // must be written before it is searched. Only the two places work at the same time.
    for (const [tool, input] of CALLS) {
      // Each place has its own path, so both become "<folder>" before comparing. The way through
      // JSON also drops undefined fields.
      const [local, far] = await Promise.all(
        places.map(async ({ folder, context }) =>
          JSON.parse(JSON.stringify(await run(tool, input, context)).replaceAll(folder, '<folder>')),
        ),
      )
      // A duration differs from run to run, even between equal answers.
      for (const answer of [local, far]) delete answer.searchTime
      // Tool and input stand on both sides only so that a failure shows which call it was.
      expect({ tool, input, answer: far }).toEqual({ tool, input, answer: local })
    }
    // One of the calls above has written "b c". Here "~" must lead to the home folder on the
    // server, not to the local one.
    expect(await run('Read', { file_path: `~/${name}/b c` }, remote)).toBe('中文')
    // The listing holds folders, too. Reading one as a file fails, and the text of the error then
    // stands for its content, so a folder missing on one side still shows. Sorting makes the order
    // independent of the file system.
    const read = async (folder: string) => {
      const names = (await readdir(folder, { recursive: true })).sort()
      return Promise.all(
        names.map(async (name) => [name, await readFile(join(folder, name), 'utf8').catch(String)]),
      )
    }
    const clean = (files: unknown, folder: string) => JSON.stringify(files).replaceAll(folder, '')
    expect(clean(await read(there), there)).toBe(clean(await read(here), here))
  },
)

test('a command of the server shows its output while it runs, and ends when it is stopped', async () => {
  // The output of a running command is kept with its tool call in the store, so the call must be
  // there before the command starts. `currentToolUseId` ties the two together.
  const call = { id: 'call', name: 'Bash', input: {}, status: 'running' as const }
  store.getState().addToolCall('session', call)
  // Not awaited yet: the command would sleep for a minute, and the test has to look at it and stop
  // it meanwhile.
  const answer = run('Bash', { command: 'echo up; sleep 60' }, { currentToolUseId: 'call' })
  const output = () => store.getState().sessionToolCallsCache.session?.executed[0]?.output
  // Stopping before "up" has arrived could end the command without output, and the answer below
  // expects it.
  await vi.waitFor(() => expect(output()).toBe('up\n'), SOON)
  store.getState().abortForegroundShellExec('call')
  expect(await answer).toEqual({ exitCode: 1, stdout: 'up\n', stderr: '\n[Stopped by the user]' })
})

test('what goes on in the background says how it began, and where it can be read and ended', async () => {
  const inBackground = (command: string) => run('Bash', { command, run_in_background: true })
  // A command that ends soon answers with its exit code and output, as one in the foreground does.
  expect(await inBackground("echo it\\'s taken; exit 3")).toMatchObject({
    exitCode: 3,
    stdout: "it's taken\n",
  })
  // Prints lines like those of a starting development server, is silent for two seconds, then
  // fails. Exit code 1 shows that neither the lines nor the silence were taken for a successful
  // start.
  const announced = "printf '\\n> app@1.0.0 dev\\n> vite\\n\\n'; sleep 2; echo taken; exit 1"
  expect(await inBackground(announced)).toMatchObject({ exitCode: 1 })
  // Other tests on this machine sleep for other times, so `pgrep` finds only this process.
  const seconds = 10_000 + process.pid
  // The answer comes while the command still runs, so it holds "up" but not the "on" of two
  // seconds later. The last `sleep` is a child of the shell, which lets the test see whether
  // ending the command reaches its children as well.
  const { stdout, note } = await inBackground(`echo up; sleep 2; echo on; sleep ${seconds} & wait`)
  expect(stdout).toBe('up\n')
  // The note gives the path of the log and the command that ends the process; both are used below
  // just as an agent would use them.
  const [, log = '', end = ''] = note.match(/is in (\S+); "(.+)" ends it/) ?? []
  await expect.poll(() => readFile(log, 'utf8')).toBe('up\non\n')
  // The loop ends only when the process is gone, so a survivor makes the test run out of time.
  // With process id 4321 it looks for "sleep 14321"; the brackets in "[s]leep" keep `pgrep` from
  // finding the command line that holds the pattern itself. Matches go to stderr, so stdout stays
  // empty.
  const rest = `${end}; rm ${log}; while pgrep -f '[s]leep ${seconds}' >&2; do sleep 0.1; done`
  expect(await run('Bash', { command: rest })).toMatchObject({ exitCode: 0, stdout: '' })
  // This command detaches its process by itself. The call must succeed, and the process must live
  // on to write its line afterwards.
  const detached = 'nohup sh -c "sleep 0.1; echo up" > started 2>&1 &'
  expect(await run('Bash', { command: detached })).toMatchObject({ exitCode: 0 })
  await expect.poll(() => readFile(join(server.session.workingFolder, 'started'), 'utf8')).toBe('up\n')
})

test('a Chinese text from before Unicode is changed as what it is, and searches say that they leave it out', async () => {
  const encode = (text: string) => Buffer.from(encodeText(text, 'gb18030') ?? [])
  const path = join(server.session.workingFolder, 'old.txt')
  await writeFile(path, encode('标题\n'))
  expect(await run('Read', { file_path: 'old.txt' })).toBe('标题\n')
  const edit = { file_path: 'old.txt', old_string: '标题', new_string: '备注' }
  expect(await run('Edit', edit)).toEqual({ success: true })
  // Compares bytes, not text: an edit that stored the file as UTF-8 would read the same but fail
  // here.
  expect(await readFile(path)).toEqual(encode('备注\n'))
  // Both files now hold the same words, but only this one is in UTF-8, so it alone may appear in
  // the results.
  await writeFile(join(server.session.workingFolder, 'new.txt'), '备注\n')
  expect(await run('Grep', { pattern: '备(?=注)' })).toMatchObject({
    results: [{ file: 'new.txt', line: 1, text: '备注' }],
    note: 'Files in other encodings than UTF-8 were not searched for these letters.',
  })
})

test('a connection that leads to another server is followed to the home folder there', async () => {
  const other = await startSshServer()
  onTestFinished(other.close)
  await writeFile(join(other.home, 'notes'), 'other')
  const { ipc, sshConnectionId = '' } = context
  // The id stays the same while the address behind it changes, so whatever was learned about the
  // first server under this id no longer holds.
  await ipc.invoke('SshService.updateConnection', { id: sshConnectionId, ...other.connection })
  await system.findSystem(context)
  expect(await run('Read', { file_path: '~/notes' })).toBe('other')
  // Calls of a run that began on the first server must not act on this one.
  const begun = { serverAddress: addressOf(server.connection) }
  // `begun` carries the address at which the run started. It differs from the present one, so both
  // calls are refused before they touch the file, which the read below confirms.
  const refused = { error: expect.stringContaining('leads elsewhere by now') }
  expect(await run('Write', { file_path: '~/notes', content: '' }, begun)).toMatchObject(refused)
  expect(await run('Bash', { command: 'rm ~/notes' }, begun)).toMatchObject(refused)
  expect(await readFile(join(other.home, 'notes'), 'utf8')).toBe('other')
  // Without an answer from the server, an agent must not take it for the user's own machine.
  await ipc.invoke('SshService.updateConnection', { id: sshConnectionId, port: 9 })
  // The platform is unknown, yet `isServer` stays true.
  expect(await system.findSystem(context)).toMatchObject({ platform: 'unknown', isServer: true })
})
