/*
 * Asks the tool registry which calls need the user's approval, without running a tool. The tools
 * are registered once against a started application, whose data folder decides what counts as its
 * own files. Tables of paths and folders then go through `asks`, first without a bot and later
 * with one from `botWith`, whose permissions start nearly closed and are opened one at a time. Two
 * tests change what the data folder is: one by a spy, the other by loading fresh modules.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { PluginPermissions } from '#shared/services/bots.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { normalizePath, resolveToolPath } from './tool-paths.ts'
import type { ToolContext } from './tool-types.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
  const { registerFsTools } = await import('./fs-tools.ts')
  const { registerSearchTools } = await import('./search-tools.ts')
  const { registerBashTools } = await import('./bash-tool.ts')
  for (const register of [registerFsTools, registerSearchTools, registerBashTools]) register(toolRegistry)
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  // Waits for an answer of the host, since `isOwnFile` takes every path for the application's own
  // while `getDataDir` is undefined, and writing would then need approval each time.
  await ipcClient.invoke('AppInfo.ping')
})
afterAll(() => app.close())

// A blank path or one that is no text means the folder itself, or "." without one. The folder
// decides which separator joins the two, while the path keeps its own slashes.
test.each([
  ['notes/a.md', '/home/u/proj', '/home/u/proj/notes/a.md'],
  ['notes/a.md', 'C:\\proj', 'C:\\proj\\notes/a.md'],
  ['notes/a.md', undefined, 'notes/a.md'],
  [' ', '/home/u/proj', '/home/u/proj'],
  ['.', undefined, '.'],
  [7, undefined, '.'],
  ['~x', '/home/u/proj', '/home/u/proj/~x'],
  ['D:/data/x.csv', '/home/u/proj', 'D:/data/x.csv'],
  ['a', '/', '/a'],
])('the path %j in the folder %j is %s', (path, folder, resolved) => {
  expect(resolveToolPath(path, { workingFolder: folder })).toBe(resolved)
})

// A ".." cannot climb above the root, but is kept at the front of a relative path, where nothing
// is left to remove. Paths with a drive letter are compared in small letters.
test.each([
  ['/a//b/./c/../d/', '/a/b/d'],
  ['/../../etc', '/etc'],
  ['../../a/..', '../..'],
  ['C:\\Proj\\..\\X', 'c:/x'],
])('%s is compared as %s', (path, normalized) => expect(normalizePath(path)).toBe(normalized))

/**
 * The path is given under both names, since the write rule reads `file_path` while other tools may
 * read `path`.
 */
const asks = (tool: string, path: string | undefined, context: Partial<ToolContext>) =>
  toolRegistry.checkRequiresApproval(tool, { file_path: path, path }, context as ToolContext)

const WRITING = ['Write', 'Edit', 'MultiEdit']
const READING = ['Read', 'LS', 'Glob', 'Grep']

// In a folder with forward slashes, a backslash can belong to a name, so `proj\evil` is a
// neighbour of `proj` and not inside it. A missing or blank working folder contains nothing, so
// every write is asked about.
test.each([
  ['sub/x', '/home/u/proj', false],
  ['/home/u/proj/sub/x', '/home/u/proj/', false],
  ['/home/u/proj-evil/x', '/home/u/proj', true],
  ['../proj-evil/x', '/home/u/proj', true],
  ['/home/u/proj\\evil/x', '/home/u/proj', true],
  ['/home/u/proj/../x', '/home/u/proj', true],
  ['sub/../../x', '/home/u/proj', true],
  ['sub\\..\\..\\x', '/home/u/proj', true],
  ['a\\b/../../x', '/home/u/proj', true],
  ['/home/u/proj/..\\/../x', '/home/u/proj', true],
  ['c:/PROJ/a', 'C:\\proj', false],
  ['C:\\proj\\..\\x', 'C:\\proj', true],
  ['/etc/passwd', '/', false],
  ['x', undefined, true],
  ['x', ' ', true],
])('writing %s from the folder %j asks the user: %s', (path, workingFolder, isAsked) => {
  for (const sshConnectionId of [undefined, 'remote']) {
    const context = { workingFolder, sshConnectionId }
    expect(WRITING.map((tool) => asks(tool, path, context))).toEqual(WRITING.map(() => isAsked))
    expect(READING.map((tool) => asks(tool, path, context))).toEqual(READING.map(() => false))
    expect(asks('Bash', undefined, context)).toBe(true)
  }
})

test('on Windows, a path on another computer is asked about before anything looks at it', async () => {
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { registerPreviewTools } = await import('./preview-tool.ts')
  registerPreviewTools(toolRegistry)
  // The data folder also tells the platform: `isOnOtherComputer` answers false as soon as that
  // folder begins with a single slash. The spy sits on the shared client and has to be restored
  // for the tests after this one.
  const dataDir = vi.spyOn(ipcClient, 'getDataDir')
  onTestFinished(() => dataDir.mockRestore())
  const tools = [...READING, 'OpenPreview']
  const ask = (path: string, workingFolder: string) =>
    tools.map((tool) => asks(tool, path, { workingFolder }))
  const [all, none] = [tools.map(() => true), tools.map(() => false)]
  dataDir.mockReturnValue('C:\\Users\\u\\.Zenthari')
  for (const path of ['\\\\evil.example\\share\\a', '//evil.example/share', '/\\evil.example/x'])
    expect([path, ask(path, 'C:\\work')]).toEqual([path, all])
  // The working folder already lies on that computer, and names of computers are compared without
  // regard to capitals.
  expect(ask('\\\\Office\\plans\\a', '\\\\office\\work')).toEqual(none)
  expect(ask('D:\\a', 'C:\\work')).toEqual(none)
  const find = (pattern: string) =>
    toolRegistry.checkRequiresApproval('Glob', { pattern }, { workingFolder: 'C:\\work' } as ToolContext)
  expect(
    ['//evil.example/*', '{a,//evil.example/*}', '{/,}/evil.example/*', '/{/evil.example,a}/*'].map(find),
  ).toEqual([true, true, true, true])
  expect(['{src,test}/**/*.ts', 'C:\\work\\**', '**/*'].map(find)).toEqual([false, false, false])
  // Only on Windows does "//" begin the name of a computer.
  dataDir.mockReturnValue('/home/u/.Zenthari')
  expect(ask('//evil.example/share', '/work')).toEqual(none)
})

/**
 * The empty prefix must not open everything: `/tmp/x` still needs approval below.
 */
const nothing: PluginPermissions = {
  allowReadHome: false,
  readablePathPrefixes: ['', '/home/u/docs'],
  allowWriteOutside: false,
  allowShell: false,
  allowSubAgents: false,
}
const botWith = (home: string | undefined, more: Partial<PluginPermissions> = {}) => ({
  id: 'bot',
  name: 'Bot',
  chatId: 'chat',
  home,
  permissions: { ...nothing, ...more },
})

// True means that approval is needed. `docs-private` shares its first letters with the readable
// `docs` but is another folder. `AGENTS.md` is guarded only directly in the working folder, not in
// `sub`, and there even `allowWriteOutside` does not open it.
test.each([
  ['/home/u/docs/a.txt', {}, { read: false, write: true }],
  ['/home/u/docs-private/a.txt', {}, { read: true, write: true }],
  ['/tmp/x', {}, { read: true, write: true }],
  ['/tmp/x', { allowReadHome: true }, { read: true, write: true }],
  ['/tmp/../home/u/.ssh/id', {}, { read: true, write: true }],
  ['/home/u/.ssh/id', { allowReadHome: true }, { read: false, write: true }],
  ['/home/u/.ssh/id', { allowWriteOutside: true }, { read: true, write: false }],
  ['/home/u/.bot/w/out.txt', {}, { read: false, write: false }],
  ['out.txt', {}, { read: false, write: false }],
  ['sub/AGENTS.md', {}, { read: false, write: false }],
  ['AGENTS.md', { allowWriteOutside: true }, { read: false, write: true }],
  // Each of these names is taken for `AGENTS.md` by some disk.
  ['AGENTS.md', {}, { read: false, write: true }],
  ['./x/../agentſ.MD', {}, { read: false, write: true }],
  ['AGENTS.md. ', {}, { read: false, write: true }],
  ['AGENTS.md::$DATA', {}, { read: false, write: true }],
])('a bot with its permissions is stopped at %s', (path, more, { read, write }) => {
  const context = {
    workingFolder: '/home/u/.bot/w',
    bot: botWith('/home/u', more),
  }
  expect(READING.map((tool) => asks(tool, path, context))).toEqual(READING.map(() => read))
  // Edits need the right to read as well: whether one finds its text tells what stands in the file.
  expect(WRITING.map((tool) => asks(tool, path, context))).toEqual([write, write || read, write || read])
})

test('a bot runs commands only with that permission, and without a known home reads what is named alone', () => {
  const context = { workingFolder: '/w', bot: botWith(undefined) }
  expect(asks('Bash', undefined, context)).toBe(true)
  expect(asks('Bash', undefined, { bot: botWith(undefined, { allowShell: true }) })).toBe(false)
  expect(['/w/a', '/home/u/docs/a', '/tmp/a'].map((path) => asks('Read', path, context))).toEqual([
    false,
    false,
    true,
  ])
})

// `OWN` stands for the real data folder. Skills may be named, but `OWN/skills/../settings.json`
// resolves to a place outside them. Within `plugins/b` only that plugin is free, and a command
// that works in the data folder itself counts without naming it.
test.each([
  ['ls -la', true],
  ['cat ~/.Zenthari/settings.json', 'each time'],
  ['node -e "write(home + \'/.zenthari/settings.json\')"', 'each time'],
  ['cd "$HOME/.Zenthari" && ls', 'each time'],
  ['node OWN/skills/pdf/scripts/read.mjs a.pdf', true],
  ['cat OWN/skills/../settings.json', 'each time'],
  ['cat OWN/plugins/a/x', 'each time', 'OWN/plugins/b'],
  ['cat OWN/plugins/b/x', true, 'OWN/plugins/b'],
  ['cat settings.json', 'each time', 'OWN'],
])('the command %s needs approval: %s', (command, need, folder = '/w') => {
  const put = (text: string) => text.replaceAll('OWN', app.dataDir)
  const ask = (context: object) =>
    toolRegistry.checkRequiresApproval('Bash', { command: put(command) }, context as ToolContext)
  const workingFolder = put(folder)
  expect(ask({ workingFolder })).toBe(need)
  // A bot with `allowShell` is not asked about plain commands, so only those that touch the
  // application's folder still need approval.
  expect(ask({ workingFolder, bot: botWith('/home/u', { allowShell: true }) })).toBe(need === 'each time')
  // A server has no folder of the application, so the stricter answer gives way to the usual
  // approval.
  expect(ask({ workingFolder, sshConnectionId: 'remote' })).toBe(true)
})

test('nothing is written unasked before the host has said where the own files of the application are', async () => {
  // The import has to follow the reset, or it would get the modules whose client already knows the
  // data folder.
  vi.resetModules()
  const { needsWriteApproval } = await import('./file-reach.ts')
  const context = { workingFolder: '/w' } as ToolContext
  const bot = botWith('/home/u', { allowWriteOutside: true })
  const input = { file_path: 'x' }
  // Without a bot, the unknown folder makes `isOwnFile` answer true. With one, `allowWriteOutside`
  // does not help either.
  expect([needsWriteApproval(input, context), needsWriteApproval(input, { ...context, bot })]).toEqual([
    'each time',
    true,
  ])
})
