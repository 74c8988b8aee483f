import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { isLikelyLongRunningCommand } from './long-running-command.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

let app: Application
let ipc: ToolContext['ipc']
let store: typeof import('../../stores/agent-store.ts').useAgentStore
let bash: ToolHandler
let calls = 0

beforeAll(async () => {
  app = await startApplicationForPage()
  ipc = (await import('../../base/ipc/ipc-client.ts')).ipcClient
  store = (await import('../../stores/agent-store.ts')).useAgentStore
  bash = (await import('./bash-tool.ts')).bashHandler
  await store.getState().initBackgroundProcessTracking()
})
afterAll(() => app.close())

function start(input: Record<string, unknown>) {
  const id = `call-${++calls}`
  const outputs: unknown[] = []
  store.getState().addToolCall('session', { id, name: 'Bash', input, status: 'running' })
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
  const answer = bash.execute(input, context).finally(unsubscribe)
  return { id, outputs, stop, answer: answer.then((text) => JSON.parse(String(text))) }
}

test('output shows while a command runs, and its end is noticed at once', { retry: 3 }, async () => {
  const { outputs, answer } = start({ command: 'echo one; sleep 0.5; echo two >&2; date +%s%3N; exit 3' })
  const { stdout, ...result } = await answer
  expect(Date.now() - Number(stdout.split('\n')[1])).toBeLessThan(300)
  expect(result).toEqual({ exitCode: 3, stderr: 'two\n' })
  expect(outputs[0]).toBe('one\n')
  expect(outputs.at(-1)).toBe(`one\ntwo\n${stdout.slice(4)}`)
  expect(store.getState().foregroundShellExecByToolUseId).toEqual({})
})

test('a command that prints without pause changes the screen some sixteen times a second', async () => {
  const { outputs, answer } = start({
    command: 'i=0; while [ $i -lt 150 ]; do i=$((i+1)); echo $i; sleep 0.005; done',
  })
  const started = performance.now()
  await answer
  expect(outputs.length).toBeGreaterThan(5)
  expect(outputs.length).toBeLessThan((performance.now() - started) / 60 + 3)
})

test.each(['the run', 'the card'])('a stop of %s ends the command with its children', async (whose) => {
  const sleep = `sleep ${7000 + (process.pid % 1000)}.${calls}`
  const { id, outputs, stop, answer } = start({ command: `echo up; ${sleep} | cat` })
  await vi.waitFor(() => expect(outputs).toEqual(['up\n']), SOON)
  if (whose === 'the run') stop.abort()
  else store.getState().abortForegroundShellExec(id)
  expect(await answer).toEqual({ exitCode: 1, stdout: 'up\n', stderr: '\n[Stopped by the user]' })
  expect(execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })).not.toContain(sleep)
})

test.each([false, true])(
  'a stop in the moment in which it begins ends it too, in the background: %s',
  async (isBehind) => {
    const sleep = `sleep ${8000 + (process.pid % 1000)}.${calls}`
    const { stop, answer } = start({ command: `${sleep}; true`, run_in_background: isBehind })
    stop.abort()
    expect(await answer).toMatchObject({ exitCode: isBehind ? 0 : 1 })
    const living = () => execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })
    await vi.waitFor(() => expect(living()).not.toContain(sleep), SOON)
  },
)

test('a time-out and a cut output say so', async () => {
  expect(await start({ command: 'sleep 60', timeout: 200 }).answer).toMatchObject({
    exitCode: 1,
    stderr: '\n[Stopped: it ran longer than 200 ms]',
  })
  const { stdout, note } = await start({ command: 'head -c 60000 /dev/zero | tr "\\0" x' }).answer
  expect([stdout.length, note]).toEqual([50_000, expect.stringContaining('beginning')])
})

test('a server goes to the background, unless it is forced to stay', async () => {
  const command = 'echo npm run dev; sleep 60'
  const { id, answer } = start({ command, run_in_background: false })
  const { processId, ...result } = await answer
  expect(result).toEqual({
    exitCode: 0,
    background: true,
    autoBackground: true,
    command,
    sessionId: 'session',
    stdout: `Auto-background started for long-running command (id=${processId}). Open Context panel to monitor, stop, or interact.`,
  })
  await vi.waitFor(() => {
    expect(store.getState().backgroundProcesses[processId]).toMatchObject({
      command,
      cwd: app.home,
      status: 'running',
      output: 'npm run dev\n',
      toolUseId: id,
      description: 'Auto-detected long-running command',
    })
  }, SOON)
  await store.getState().stopBackgroundProcess(processId)

  expect(await start({ command: 'echo npm start', force_foreground: true }).answer).toMatchObject({
    stdout: 'npm start\n',
  })
  expect(await start({ command: 'true', run_in_background: true }).answer).toMatchObject({
    background: true,
    autoBackground: false,
  })
})

test('nothing is run for a blank command', async () => {
  expect(await start({ command: '  ' }).answer).toEqual({ exitCode: 1, stderr: 'Missing command' })
})

test.each([
  [
    true,
    [
      ['npm run dev', 'yarn start', 'bun dev', 'npm run dev:watch', 'cd a && PNPM serve'],
      ['npx vite dev', 'webpack serve', 'webpack --mode development --watch', 'webpack-dev-server --watch'],
      ['docker compose up -d', 'docker-compose up', 'kubectl logs pod -f', 'tail -F app.log', 'less -f a'],
      ['nodemon server', 'uvicorn main:app --reload', 'python -m http.server 8000'],
    ].flat(),
  ],
  [
    false,
    [
      ['', 'npm run develop', 'npm install', 'npm run build', 'vite build', 'webpack', 'webpack-dev-server'],
      ['docker compose ps', 'kubectl logs pod', 'tail app.log', 'python3 -m http.server', 'python a.py'],
    ].flat(),
  ],
])('commands that go on by themselves: %s', (goesOn, commands) => {
  expect(commands.filter((command) => isLikelyLongRunningCommand(command) !== goesOn)).toEqual([])
})
