import { mkdir, mkdtemp, readFile, unlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import type { McpServerConfig, McpServerPatch } from '#shared/services/mcp.ts'
import { startMcpHttpServer } from '#tests/peers/mcp-server/http.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { type Keyring, startKeyring } from '#tests/support/keyring.ts'
import { listen } from '#tests/support/listen.ts'
import { SOON } from '#tests/support/soon.ts'
import { processesOf } from '#tests/support/window.ts'

const PROGRAM = fileURLToPath(new URL('../../../tests/peers/mcp-server/stdio.ts', import.meta.url))
const stdio = { command: process.execPath, args: [PROGRAM] }
const running = (script: string) => ({ command: process.execPath, args: ['-e', script] })
/** For tests that need the profile of a shell, or the list of processes below `/proc`. */
const testOnLinux = test.runIf(process.platform === 'linux')

let app: Application
let keyring: Keyring | undefined
afterEach(async () => {
  await app.close()
  await keyring?.close()
  keyring = undefined
})

async function add(server: Partial<McpServerConfig>): Promise<void> {
  const record = {
    id: 'test',
    name: 'Test',
    enabled: true,
    transport: 'stdio',
    createdAt: 1,
    ...server,
  } as const
  expect(await app.invoke('McpService.addServer', record)).toEqual({ success: true })
}

const callTool = (toolName: string, args = {}) =>
  app.invoke('McpService.callTool', { serverId: 'test', toolName, args })
const answerWith = (text: string) => ({ success: true, result: { content: [{ type: 'text', text }] } })

testOnLinux(
  'a program is started with its secrets and found by the user’s own PATH; quitting leaves nothing of it',
  async () => {
    keyring = await startKeyring()
    const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
    const folder = join(home, '.local/bin')
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'my-server'), `#!/bin/sh\n"${process.execPath}" "$@"\n`, { mode: 0o755 })
    await writeFile(join(home, '.bash_profile'), 'export PATH="$HOME/.local/bin:$PATH"\n')
    const env = { ...keyring.env, SHELL: '/bin/bash', PATH: '/usr/bin:/bin', TERM: '' }
    app = await startApplication({ home, env })

    await add({ command: 'my-server', args: [PROGRAM], env: { TEST_KEY: 'geheim' } })
    expect(await app.invoke('McpService.connectServer', 'test')).toEqual({ success: true })
    expect(await callTool('environment', { name: 'TEST_KEY' })).toEqual(answerWith('geheim'))
    expect(await app.invoke('McpService.getServerInfo', 'test')).toMatchObject({
      status: 'connected',
      tools: [
        { name: 'echo' },
        { name: 'environment' },
        { name: 'picture' },
        { name: 'odd.name' },
        { name: 'crash' },
        { name: 'hang' },
      ],
      resources: [{ uri: 'test://notes', name: 'Notes', mimeType: 'text/plain' }],
      prompts: [{ name: 'greet', arguments: [{ name: 'who', required: true }] }],
    })
    const resource = await app.invoke('McpService.readResource', { serverId: 'test', uri: 'test://notes' })
    expect(resource).toEqual({
      success: true,
      result: { contents: [{ uri: 'test://notes', text: 'noted' }] },
    })
    const greeting = { serverId: 'test', promptName: 'greet', args: { who: 'Ada' } }
    expect(await app.invoke('McpService.getPrompt', greeting)).toMatchObject({
      result: { messages: [{ content: { text: 'Greet Ada' } }] },
    })

    expect(await readFile(join(app.dataDir, 'mcp-servers.json'), 'utf8')).not.toContain('geheim')
    app = await app.restart()
    expect((await processesOf(home)).filter((command) => command.includes(PROGRAM))).toEqual([])
    const servers = await app.invoke('McpService.listServers')
    expect(servers.map(({ id, env }) => ({ id, env }))).toEqual([
      { id: 'playwright-browser-default', env: undefined },
      { id: 'test', env: { TEST_KEY: 'geheim' } },
    ])
  },
)

test('the file has no key of an address, also none that was written there before', async () => {
  keyring = await startKeyring()
  const record = { name: 'Test', enabled: true, transport: 'sse', createdAt: 1 } as const
  const old = { ...record, id: 'old', url: 'https://ada:geheim@localhost/mcp?team=a&access_token=geheim#x' }
  app = await startApplication({
    env: keyring.env,
    files: { 'mcp-servers.json': JSON.stringify([old]) },
  })
  const readUrls = async () => (await app.invoke('McpService.listServers')).map(({ url }) => url)
  await add({ ...record, url: 'https://localhost/sse?apiKey=geheim' })
  const urls = [old.url, 'https://localhost/sse?apiKey=geheim']
  expect(await readUrls()).toEqual(urls)
  const path = join(app.dataDir, 'mcp-servers.json')
  const stored = await readFile(path, 'utf8')
  expect(stored).not.toContain('geheim')
  app = await app.restart()
  expect(await readUrls()).toEqual(urls)

  // An address that was changed to another server does not get the key.
  await writeFile(path, stored.replace('localhost/sse', 'elsewhere/sse'))
  expect(await readUrls()).toEqual([old.url, 'https://elsewhere/sse?apiKey='])
})

test('what people write into the file by hand costs no server, and its keys move to the storage', async () => {
  keyring = await startKeyring()
  const mine = { id: 'mine', name: 'Mine', env: { KEY: 'geheim-1', PORT: 8080 }, url: 5, colour: 'red' }
  const broken = ['a text', { name: 'Without id' }]
  const short = { id: 'short', command: 'serve', args: '--all' }
  app = await startApplication({
    env: keyring.env,
    files: { 'mcp-servers.json': JSON.stringify([broken[0], mine, broken[1], short]) },
  })
  const list = () => app.invoke('McpService.listServers')
  const readStored = async () => JSON.parse(await readFile(join(app.dataDir, 'mcp-servers.json'), 'utf8'))
  const env = { KEY: 'geheim-1', PORT: '8080' }
  expect(await list()).toEqual([
    { ...mine, env },
    { ...short, name: 'short', args: ['--all'] },
  ])
  const kept = { ...mine, env: { KEY: '', PORT: '' } }
  expect(await readStored()).toEqual([broken[0], kept, broken[1], short])

  const change = (patch: McpServerPatch) => app.invoke('McpService.updateServer', { id: 'mine', patch })
  await change({ env: { PORT: '8080' }, headers: { Key: 'geheim-2' } })
  // A variable that was removed and comes back does not have its old value.
  await writeFile(
    join(app.dataDir, 'mcp-servers.json'),
    JSON.stringify([{ ...(await readStored())[1], env: { KEY: '', PORT: '' } }]),
  )
  expect(await list()).toEqual([{ ...mine, env: { KEY: '', PORT: '8080' }, headers: { Key: 'geheim-2' } }])

  // Windows never locks its storage.
  if (process.platform === 'win32') return
  await keyring.lock()
  await expect(list()).rejects.toThrow('unlock it and try again')
  expect(await change({ name: 'Renamed' })).toEqual({ success: true })
  expect(await change({ headers: { Key: 'geheim-3' } })).toMatchObject({ success: false })
  expect(await readStored()).toMatchObject([{ name: 'Renamed', headers: { Key: '' } }])
})

testOnLinux(
  'without a keyring, a key stays in the file until another takes its place, which does not',
  async () => {
    const env = { KEY: 'geheim-1', OTHER: 'geheim-2' }
    const mine = { id: 'mine', name: 'Mine', transport: 'stdio', env }
    app = await startApplication({ files: { 'mcp-servers.json': JSON.stringify([mine]) } })
    const readStored = async () => JSON.parse(await readFile(join(app.dataDir, 'mcp-servers.json'), 'utf8'))
    expect(await app.invoke('McpService.listServers')).toEqual([mine])
    expect(await readStored()).toEqual([mine])
    const changed = { ...env, KEY: 'geheim-3' }
    await app.invoke('McpService.updateServer', { id: 'mine', patch: { env: changed } })
    expect(await app.invoke('McpService.listServers')).toEqual([{ ...mine, env: changed }])
    expect(await readStored()).toEqual([{ ...mine, env: { KEY: '', OTHER: 'geheim-2' } }])
  },
)

test.each([
  [[], '--executable-path /bin/sh'],
  [['--browser', 'msedge'], '--browser msedge'],
])('the browser server that comes along gets the browser of the window: %s', async (chosen, given) => {
  app = await startApplication({ env: { CHROMIUM_PATH: '/bin/sh' } })
  const [{ id, args = [] } = { id: '' }] = await app.invoke('McpService.listServers')
  const patch = { command: process.execPath, args: [...args, ...chosen] }
  await app.invoke('McpService.updateServer', { id, patch })
  const { error } = Object(await app.invoke('McpService.connectServer', id))
  expect(error).toContain(`${args.join(' ')} ${given} ended with exit code 1`)
})

test('a server without variables and headers in the file may say so with null', async () => {
  const server = { ...stdio, id: 'test', transport: 'stdio', env: null, headers: null }
  app = await startApplication({ files: { 'mcp-servers.json': JSON.stringify([server]) } })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({ success: true })
})

test('a program that cannot start shows its command, exit code and last lines', async () => {
  app = await startApplication()
  const script =
    "console.log('looking'); console.error('no such package for', process.env.KEY); process.exitCode = 7"
  await add({ ...running(script), env: { KEY: 'geheim-123' } })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({
    success: false,
    error: expect.stringMatching(
      / -e .* ended with exit code 7\n(looking\nno such package for \*\*\*|no such package for \*\*\*\nlooking)$/,
    ),
  })
  await app.invoke('McpService.updateServer', {
    id: 'test',
    patch: { command: 'no-such-program', args: null },
  })
  expect(await app.invoke('McpService.connectServer', 'test')).toMatchObject({
    error: expect.stringContaining(
      `no-such-program ended with exit code ${process.platform === 'win32' ? 9009 : 127}`,
    ),
  })
  expect(await app.invoke('McpService.getStatus', 'test')).toBe('error')
})

test.each<[string, Record<string, string> | undefined, string]>([
  ['without variables of its own gets no key that lies in the environment', undefined, ''],
  ['whose list of variables is empty gets none either', {}, ''],
  ['with a variable of its own gets the whole environment', { MODE: 'read' }, 'of another program'],
])('a program %s', async (_name, env, token) => {
  app = await startApplication({ env: { OTHER_TOKEN: 'of another program', MODE: 'write' } })
  await add({ ...stdio, ...(env && { env }) })
  await app.invoke('McpService.connectServer', 'test')
  expect(await callTool('environment', { name: 'OTHER_TOKEN' })).toEqual(answerWith(token))
  expect(await callTool('environment', { name: 'HOME' })).toEqual(answerWith(app.home))
  expect(await callTool('environment', { name: 'MODE' })).toEqual(answerWith(env?.MODE ?? ''))
})

test('a server that says why it refuses is quoted', async () => {
  app = await startApplication()
  await add(stdio)
  const answer = '{"jsonrpc":"2.0","id":0,"error":{"code":-32000,"message":"The API key is missing"}}'
  const patch = running(`process.stdin.on('data', () => console.log('${answer}'))`)
  await app.invoke('McpService.updateServer', { id: 'test', patch })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({
    success: false,
    error: expect.stringMatching(/ -e .*: .*The API key is missing$/),
  })
})

test('a server over HTTP that wants a sign-in says so, and one that is left may forget the session', async () => {
  const server = await startMcpHttpServer('streamable-http')
  onTestFinished(server.close)
  app = await startApplication()
  await add({ transport: 'streamable-http', url: `${server.address}/mcp` })
  await app.invoke('McpService.connectServer', 'test')
  expect(server.sessions()).toBe(1)
  await app.invoke('McpService.disconnectServer', 'test')
  expect(server.sessions()).toBe(0)
  server.lock()
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({
    success: false,
    error: expect.stringMatching(/^HTTP 401: /),
    words: { reason: 'refused' },
  })
  // An error that both ways of connecting meet is told once.
  await app.invoke('McpService.updateServer', { id: 'test', patch: { url: 'http://127.0.0.1:1/mcp' } })
  const error = 'connect ECONNREFUSED 127.0.0.1:1'
  expect(await app.invoke('McpService.connectServer', 'test')).toMatchObject({ error })
})

test('whoever answers with something else than messages is hung up on', async () => {
  const server = createServer((_request, response) => response.writeHead(200).write('<p>Not found'))
  const { address, close } = await listen(server)
  onTestFinished(close)
  app = await startApplication()
  await add({ transport: 'sse', url: address })
  expect(await app.invoke('McpService.connectServer', 'test')).toMatchObject({ success: false })
  await expect.poll(() => promisify(server.getConnections.bind(server))(), SOON).toBe(0)
})

test('a key among the arguments of a program is in no error, which the model reads too', async () => {
  app = await startApplication()
  const given = (key: (name: string) => string) => [
    ...['--api-key', key('option'), `--token=${key('option-2')}`, '-e', `GITHUB_TOKEN=${key('variable')}`],
    ...['--header', `Authorization: Bearer ${key('header')}`, `postgres://ada:${key('p@ss')}@localhost/db`],
    ...[`http://localhost/?team=a&key=${key('address')}`, '--folder', '/home/ada'],
  ]
  const { command, args } = running('process.exit(7)')
  await add({ command, args: [...args, '--', ...given((name) => `geheim-${name}`)] })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({
    success: false,
    error: `${command} -e process.exit(7) -- ${given(() => '***').join(' ')} ended with exit code 7`,
  })
  expect(app.log()).not.toContain('geheim')
})

test('a list without an end is cut short, and a key that a tool repeats when it fails is hidden', async () => {
  app = await startApplication()
  await add({ ...stdio, env: { ENDLESS: 'yes', TEST_KEY: 'geheim-123' } })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({ success: true })
  expect(await app.invoke('McpService.getTools', 'test')).toHaveLength(100)
  expect(await callTool('echo')).toMatchObject({ result: { content: [{ text: '*** is missing' }] } })
})

test('a server that dies says so, and comes back with the next request', async () => {
  app = await startApplication()
  const changed: string[] = []
  app.on('McpService.serverChanged', ({ id }) => changed.push(id))
  await add(stdio)
  await app.invoke('McpService.connectServer', 'test')
  const error = expect.stringMatching(/ended with exit code 3\n(.*\n)*out of memory$/)
  expect(await callTool('crash')).toEqual({ success: false, error })
  expect(changed).toEqual(['test'])
  expect(await app.invoke('McpService.getServerInfo', 'test')).toMatchObject({ status: 'error', error })

  const answers = await Promise.all(['a', 'b'].map((text) => callTool('echo', { text })))
  expect(answers).toEqual([answerWith('a'), answerWith('b')])
  expect(await app.invoke('McpService.disconnectServer', 'test')).toEqual({ success: true })
  expect(await callTool('echo')).toEqual({ success: false, error: 'MCP server test is not connected' })
})

testOnLinux('a server comes back once for all who want it, and nothing of it stays', async () => {
  app = await startApplication()
  const list = async () => (await processesOf(app.home)).filter((command) => command.includes(PROGRAM))
  await add(stdio)
  await app.invoke('McpService.connectServer', 'test')
  await callTool('crash')
  await Promise.all(['a', 'b'].map((text) => callTool('echo', { text })))
  expect(await list()).toHaveLength(1)

  // A call that is stopped does not keep its server running.
  const stop = new AbortController()
  const hanging = { serverId: 'test', toolName: 'hang', args: {} }
  const stopped = app.invoke('McpService.callTool', hanging, stop.signal)
  stop.abort()
  await expect(stopped).rejects.toThrow()
  await app.invoke('McpService.disconnectServer', 'test')
  await expect.poll(list, SOON).toEqual([])
})

test('a server that is away when it is wanted back is tried again with the next request', async () => {
  app = await startApplication()
  const script = join(app.home, 'server.mjs')
  const install = () => writeFile(script, `import '${pathToFileURL(PROGRAM)}'`)
  await install()
  await add({ ...stdio, args: [script] })
  await app.invoke('McpService.connectServer', 'test')
  const tools = await app.invoke('McpService.getTools', 'test')
  await callTool('crash')
  await unlink(script)
  const error = expect.stringContaining('Cannot find module')
  for (const _attempt of [1, 2]) expect(await callTool('echo')).toEqual({ success: false, error })
  // The tools stay known, since agents call only what they are offered.
  expect(await app.invoke('McpService.getServerInfo', 'test')).toMatchObject({
    status: 'error',
    error,
    tools,
  })
  await install()
  expect(await callTool('echo', { text: 'a' })).toEqual(answerWith('a'))
})

test.each(['streamable-http', 'sse'] as const)('a server that speaks %s over HTTP', async (speaks) => {
  const server = await startMcpHttpServer(speaks)
  onTestFinished(server.close)
  app = await startApplication()
  const headers = { Authorization: 'Bearer geheim' }
  await add({ transport: 'streamable-http', url: `${server.address}/mcp`, headers })
  expect(await app.invoke('McpService.connectServer', 'test')).toEqual({ success: true })
  expect(await callTool('echo', { text: 'x' })).toEqual(answerWith('x'))
  expect(server.headers().authorization).toBe('Bearer geheim')

  if (speaks === 'streamable-http') {
    server.forget()
    expect(await callTool('echo', { text: 'y' })).toEqual(answerWith('y'))
    server.refuseNext('No valid session ID provided')
    expect(await callTool('echo', { text: 'z' })).toEqual(answerWith('z'))
    // The refusal of one request says nothing of the session, in which other calls may be at work.
    const sessions = server.sessions()
    server.refuseNext('Unknown field: colour')
    expect(await callTool('echo', { text: 'z' })).toMatchObject({ error: expect.stringContaining('colour') })
    expect(server.sessions()).toBe(sessions)
    const work = callTool('hang')
    await expect.poll(server.isHanging, SOON).toBe(true)
    server.refuseNext('Unknown field: colour')
    await callTool('echo', { text: 'z' })
    expect(await Promise.race([work, callTool('echo', { text: 'still there' })])).toEqual(
      answerWith('still there'),
    )
  } else {
    await app.invoke('McpService.updateServer', { id: 'test', patch: { autoFallback: false } })
    expect(await app.invoke('McpService.connectServer', 'test')).toMatchObject({
      error: expect.not.stringContaining('fallback'),
    })
  }
})

test.each(['streamable-http', 'sse'] as const)('%s: no call leaves a connection behind', async (speaks) => {
  const server = await startMcpHttpServer(speaks)
  onTestFinished(server.close)
  app = await startApplication()
  await add({ transport: speaks, url: `${server.address}/mcp` })
  await app.invoke('McpService.connectServer', 'test')
  for (let count = 0; count < 10; count++) {
    await callTool('echo', { text: 'x' })
    const given = { serverId: 'test', toolName: 'hang', args: {} }
    await app.invoke('McpService.callTool', given, AbortSignal.timeout(20)).catch(() => undefined)
  }
  await expect.poll(() => server.connections(), SOON).toBeLessThan(5)
})

test.each(['streamable-http', 'sse'] as const)(
  '%s: new tools are seen at once, and a call ends with its server',
  async (speaks) => {
    const server = await startMcpHttpServer(speaks)
    app = await startApplication()
    await add({ transport: speaks, url: `${server.address}/mcp` })
    await app.invoke('McpService.connectServer', 'test')
    const changed = new Promise((resolve) => app.on('McpService.serverChanged', resolve))
    await expect.poll(server.isHeard, SOON).toBe(true)
    await callTool('echo', { text: 'learn' })
    await changed
    expect(await app.invoke('McpService.getTools', 'test')).toMatchObject([{ name: 'learnt' }])

    const call = callTool('hang')
    await expect.poll(server.isHanging, SOON).toBe(true)
    await server.close()
    expect(await call).toEqual({ success: false, error: expect.stringMatching(/connection|hang up/) })
  },
)

test('a damaged list is kept, and the last server that is removed gives way to the first one', async () => {
  app = await startApplication({ files: { 'mcp-servers.json': '[{"id": "mine", "env"' } })
  const [first] = await app.invoke('McpService.listServers')
  expect(first).toMatchObject({ id: 'playwright-browser-default', enabled: true })
  expect(await app.invoke('McpService.removeServer', 'playwright-browser-default')).toEqual({ success: true })
  expect(await app.invoke('McpService.listServers')).toEqual([first])
  const missing = { id: 'none', patch: { name: 'x' } }
  expect(await app.invoke('McpService.updateServer', missing)).toEqual({
    success: false,
    error: 'Server not found',
  })
})
