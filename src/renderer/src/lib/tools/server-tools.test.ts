import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { onServer, withFolderServer } from '#tests/peers/folder-server/folder-server.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ToolContext } from './tool-types.ts'

let app: Application
let registry: typeof import('../agent/tool-registry.ts').toolRegistry
let store: typeof import('../../stores/agent-store.ts').useAgentStore
let context: ToolContext

beforeAll(async () => {
  app = await startApplicationForPage(withFolderServer)
  registry = (await import('../agent/tool-registry.ts')).toolRegistry
  store = (await import('../../stores/agent-store.ts')).useAgentStore
  const { ipcClient: ipc } = await import('../../base/ipc/ipc-client.ts')
  await (await import('./families.ts')).registerAllTools()
  // As every run does before it begins.
  await (await import('../agent/prompt/agent-system.ts')).findSystem(onServer)
  context = { ...onServer, sessionId: 'session', signal: new AbortController().signal, ipc }
  await writeFile(join(app.home, 'server', 'a.txt'), 'one\ntwo\n')
})
afterAll(() => app.close())

const run = async (name: string, input: Record<string, unknown>, more?: Partial<ToolContext>) => {
  const answer = await registry.execute(name, input, { ...context, ...more })
  return typeof answer === 'string' && /^[[{]/.test(answer) ? JSON.parse(answer) : answer
}

test.each([
  ['Read', { file_path: 'a.txt' }, 'one\ntwo\n'],
  ['Write', { file_path: 'sub/b.txt', content: 'three' }, { success: true, path: '/srv/app/sub/b.txt' }],
  ['Edit', { file_path: '/srv/app/sub/b.txt', old_string: 'three', new_string: '3' }, { success: true }],
  ['Read', { file_path: '~/sub/b.txt' }, '3'],
  ['LS', { path: 'sub' }, [{ name: 'b.txt', type: 'file', path: '/srv/app/sub/b.txt' }]],
  ['Glob', { pattern: '**/*.txt' }, ['a.txt', 'sub/b.txt']],
  [
    'Grep',
    { pattern: '^3' },
    expect.objectContaining({ results: [{ file: 'sub/b.txt', line: 1, text: '3' }] }),
  ],
  ['Bash', { command: 'pwd; cat sub/b.txt' }, { exitCode: 0, stdout: '/srv/app\n3', stderr: '' }],
  ['Read', { file_path: '/etc/hostname' }, { error: expect.stringContaining('on the server') }],
])('%s works on the files of the server', async (tool, input, answer) => {
  expect(await run(tool, input)).toEqual(answer)
})

test('a command of the server shows its output while it runs, and ends when it is stopped', async () => {
  const call = { id: 'call', name: 'Bash', input: {}, status: 'running' as const }
  store.getState().addToolCall('session', call)
  const answer = run('Bash', { command: 'echo up; sleep 60' }, { currentToolUseId: 'call' })
  const output = () => store.getState().sessionToolCallsCache.session?.executed[0]?.output
  await vi.waitFor(() => expect(output()).toBe('up\n'), SOON)
  store.getState().abortForegroundShellExec('call')
  expect(await answer).toEqual({ exitCode: 1, stdout: 'up\n', stderr: '\n[Stopped by the user]' })
})

test('what goes on in the background is started neither here nor there, unless it sees to itself', async () => {
  const command = 'npm start > started'
  for (const input of [{ command }, { command: 'echo > started', run_in_background: true }]) {
    expect(await run('Bash', input)).toEqual({ exitCode: 1, stderr: expect.stringContaining('nohup') })
  }
  expect(await run('Read', { file_path: 'started' })).toEqual({ error: expect.stringContaining('ENOENT') })
  const detached = { command: 'nohup echo up > started 2>&1 &', run_in_background: true }
  expect(await run('Bash', detached)).toMatchObject({ exitCode: 0 })
  await expect.poll(() => readFile(join(app.home, 'server', 'started'), 'utf8')).toBe('up\n')
})
