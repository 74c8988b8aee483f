/*
 * Drives the store's process actions against a started application, with real child processes.
 * Commands are spawned through the host directly, and the store learns of them from the host's
 * list, its output events or registerBackgroundProcess. The tests share one application and one
 * store, which the first test loads and sets tracking, so they depend on their order.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { GO_ON, nodeCommand } from '#tests/support/node-command.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
let store: typeof import('../agent-store.ts').useAgentStore
let invoke: typeof import('../../base/ipc/ipc-client.ts').ipcClient.invoke

beforeAll(async () => {
  app = await startApplicationForPage()
  invoke = (await import('../../base/ipc/ipc-client.ts')).ipcClient.invoke
})
afterAll(() => app.close())

const processOf = (id: string) => store.getState().backgroundProcesses[id]

/**
 * Does not register the process with the store; the result has the shape that
 * registerBackgroundProcess takes.
 */
async function spawn(command: string, sessionId: string) {
  const started = { command, cwd: app.home }
  const metadata = { source: 'bash-tool', sessionId, toolUseId: `call in ${sessionId}`, description: 'Test' }
  const { id } = await invoke('ProcessManager.spawnProcess', { ...started, metadata })
  return { id, ...started, ...metadata }
}

test('the page finds a process that runs already, talks to it and stops it', async () => {
  const { id, ...started } = await spawn(
    nodeCommand("console.log('on localhost:4173'); process.stdin.pipe(process.stdout)"),
    'one',
  )
  // Loaded only now, so that the process is already running when tracking asks for the list.
  store = (await import('../agent-store.ts')).useAgentStore
  const { initBackgroundProcessTracking, sendBackgroundProcessInput, stopBackgroundProcess } =
    store.getState()
  await initBackgroundProcessTracking()
  // Must return at once: a second listener would append every output twice, and the exact output
  // below would not match.
  await initBackgroundProcessTracking()
  await vi.waitFor(
    () =>
      expect(processOf(id)).toMatchObject({
        ...started,
        status: 'running',
        output: 'on localhost:4173\n',
        port: 4173,
      }),
    SOON,
  )

  await sendBackgroundProcessInput(id, 'hello')
  await vi.waitFor(() => expect(processOf(id)?.output.split('\n')).toContain('hello'), SOON)
  expect(processOf(id)?.output).toContain('\n$ hello\n')

  await stopBackgroundProcess(id)
  await vi.waitFor(() => expect(processOf(id)?.output).toContain('[Process stopped by user]'), SOON)
  // The kill itself only sets isStoppedByUser; the status comes from the host's end event, which
  // carries no exit code.
  expect(processOf(id)).toMatchObject({ status: 'stopped' })

  await stopBackgroundProcess(id)
  expect(processOf(id)?.output).toMatch(/\n\[Process already exited\]\n$/)
  // A failed input is only noted in the output, so the status stays.
  await sendBackgroundProcessInput(id, '\u0003', false)
  expect(processOf(id)).toMatchObject({ status: 'stopped' })
  expect(processOf(id)?.output).toMatch(/\n\[Input failed: Process not found\]\n$/)
})

test('a short command that has ended before it was recorded does not count as running', async () => {
  const started = await spawn('exit 3', 'two')
  await vi.waitFor(() => expect(processOf(started.id)?.status).toBe('exited'), SOON)
  // The started fields are laid over the known record and include neither status nor exitCode, so
  // 'exited' and 3 survive.
  store.getState().registerBackgroundProcess(started)
  expect(processOf(started.id)).toMatchObject({ ...started, status: 'exited', exitCode: 3 })
})

test('deleting a session ends its processes and no others', async () => {
  const [mine, other] = [await spawn(nodeCommand(GO_ON), 'three'), await spawn(nodeCommand(GO_ON), 'four')]
  // Registering stores the sessionId at once, without waiting for output.
  for (const started of [mine, other]) store.getState().registerBackgroundProcess(started)
  store.getState().clearSessionData('three')
  await vi.waitFor(async () => {
    const running = await invoke('ProcessManager.listProcesses')
    expect(running.map(({ id }) => id)).toEqual([other.id])
  }, SOON)
  // The host still reports the end of the dropped process, which must not bring it back.
  expect(processOf(mine.id)).toBeUndefined()
})

test('of much output the end stays, and of many processes the latest', async () => {
  const { registerBackgroundProcess } = store.getState()
  const { id } = await spawn(nodeCommand('for (let i = 1; i <= 9999; i++) console.log(i)'), 'five')
  await vi.waitFor(() => expect(processOf(id)?.status).toBe('exited'), SOON)
  // The numbers make 48888 characters, over the limit of 20000, so the start is cut at a line
  // break.
  expect(processOf(id)?.output).toMatch(
    /^\[\.\.\.\]\n\d{4}\n[\d\n]+\n9998\n9999\n\n\[Process exited with code 0\]\n$/,
  )
  // These 120 fill the limit, so every record changed earlier is pushed out.
  for (let index = 0; index < 120; index++)
    registerBackgroundProcess({ id: `later-${index}`, command: 'sleep' })
  expect(processOf(id)).toBeUndefined()
  expect(Object.keys(store.getState().backgroundProcesses)).toHaveLength(120)
})
