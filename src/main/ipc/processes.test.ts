/*
 * Starts real commands in one application and follows them through their output events. The
 * listener set up in `beforeAll` gathers the events of all processes in `outputs`, and the helpers
 * pick those of one id. Since a command runs in its own time, the tests poll for its output or its
 * end before they go on.
 */
import { readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { afterAll, beforeAll, expect, test as testAnywhere } from 'vitest'
import type { ProcessEvents } from '#shared/services/processes.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { SOON } from '#tests/support/soon.ts'

/** The commands are written for bash. */
const test = testAnywhere.runIf(process.platform !== 'win32')

type Output = ProcessEvents['processOutput']

let app: Application
const outputs: Output[] = []

beforeAll(async () => {
  app = await startApplication()
  app.on('ProcessManager.processOutput', (output) => outputs.push(output))
})
afterAll(() => app.close())

const start = async (command: string, cwd?: string) => {
  const { id } = await app.invoke('ProcessManager.spawnProcess', {
    command,
    cwd,
    metadata: { source: 'bash-tool' },
  })
  return id
}
const outputOf = (id: string) => outputs.filter((output) => output.id === id)
/**
 * Output arrives in pieces of any size, so a text may be spread over several events and is
 * searched in the joined whole.
 */
const printed = (id: string) =>
  outputOf(id)
    .map(({ data }) => data)
    .join('')
const lastOf = async (id: string) => {
  // Only the closing event has `exited`, and it is the last one of its process.
  await expect.poll(() => outputOf(id).at(-1)?.exited, SOON).toBe(true)
  return outputOf(id).at(-1)
}

test('a server is followed from its first line to its stop', async () => {
  const id = await start(
    'echo http://localhost:80 http://localhost:5173; cat; echo http://127.0.0.1:4000; cat',
    '/',
  )
  // Ids count up from 1 within an application, so this holds only while this test is the first to
  // start a process.
  expect(id).toBe('proc-1')
  await expect.poll(() => printed(id), SOON).toContain('5173')
  // A port needs four or five digits to be noticed, so `:80` is passed over and 5173 is taken.
  expect(outputOf(id)[0]).toMatchObject({ port: 5173, metadata: { source: 'bash-tool' } })
  // Without a newline the first input leaves the line open, and the second one completes it to
  // `half a line`.
  await app.invoke('ProcessManager.sendInput', { id, input: 'half ', appendNewline: false })
  await app.invoke('ProcessManager.sendInput', { id, input: 'a line' })
  await expect.poll(() => printed(id), SOON).toContain('half a line\n')

  const record = {
    running: true,
    port: 5173,
    metadata: { source: 'bash-tool' },
    createdAt: expect.any(Number),
  }
  // The minus before the number makes `kill` end the whole process group, with the children of the
  // command.
  const endedBy = expect.stringMatching(/^kill -- -\d+$/)
  expect(await app.invoke('ProcessManager.getStatus', { id })).toEqual({ ...record, endedBy })
  expect(await app.invoke('ProcessManager.listProcesses')).toEqual([
    { ...record, id, cwd: '/', command: expect.any(String) },
  ])

  expect(await app.invoke('ProcessManager.killProcess', { id })).toEqual({ success: true })
  // A stop by the user is reported without an exit code, whatever the command ended with.
  expect(await lastOf(id)).toMatchObject({ data: '\n[Process stopped by user]\n', exitCode: undefined })
  expect(await app.invoke('ProcessManager.getStatus', { id })).toEqual({ running: false })
  // The process is forgotten once its closing event is sent, so later calls no longer find it.
  for (const operation of ['killProcess', 'sendInput'] as const) {
    expect(await app.invoke(`ProcessManager.${operation}`, { id, input: '' })).toEqual({
      error: 'Process not found',
    })
  }
})

// Signal 9 gives 128 + 9 = 137, which is reported like an exit of the command's own; only 130 and
// 143 count as stopped. The missing folder fails before there is a command, and the code 1 is set
// by the application.
test.each([
  ['by itself', 'exit 3', undefined, 'Process exited with code 3', 3],
  ['by a signal from outside', 'kill -9 $$', undefined, 'Process exited with code 137', 137],
  [
    'before it began',
    'true',
    '/no/such/folder',
    'Process error: The working folder does not exist: /no/such/folder',
    1,
  ],
])('a process that ends %s says so once', async (_name, command, cwd, note, exitCode) => {
  const id = await start(command, cwd)
  expect(await lastOf(id)).toEqual({
    id,
    data: `\n[${note}]\n`,
    exited: true,
    exitCode,
    metadata: { source: 'bash-tool' },
  })
  // The commands print nothing, so the closing event has to be the only one.
  expect(outputOf(id)).toHaveLength(1)
})

test('a server that ignores the request to end is gone two seconds later, and a second stop is no error', async () => {
  const id = await start(`trap '' TERM; echo up; while :; do sleep 0.1; done`)
  // Once `up` is printed the trap is set. A stop before that would end the shell at the first
  // request.
  await expect.poll(() => printed(id), SOON).toContain('up')
  // The command ignores the request and is still known during the grace of 1.5 seconds, so the
  // second stop finds it too.
  for (const _click of [1, 2]) {
    expect(await app.invoke('ProcessManager.killProcess', { id })).toEqual({ success: true })
  }
  expect(await lastOf(id)).toMatchObject({ data: '\n[Process stopped by user]\n' })
})

test('Ctrl+C interrupts a command as it does in a terminal', async () => {
  const id = await start(`trap 'echo interrupted; exit 4' INT; echo up; while :; do sleep 0.1; done`)
  await expect.poll(() => printed(id), SOON).toContain('up')
  const press = { id, input: '\u0003', appendNewline: false }
  expect(await app.invoke('ProcessManager.sendInput', press)).toEqual({ success: true })
  // The trap exits with 4, so the code is passed on. Without a trap, Ctrl+C would end the command
  // with 130, which is reported as stopped and without a code.
  expect(await lastOf(id)).toMatchObject({ exitCode: 4 })
  expect(printed(id)).toContain('interrupted')
})

test('Ctrl+D ends the input of a command', async () => {
  // `cat` returns only when its input ends, so `over` and the code 5 show that the input was
  // closed and the shell went on.
  const id = await start('cat; echo over; exit 5')
  const press = { id, input: '\u0004', appendNewline: false }
  expect(await app.invoke('ProcessManager.sendInput', press)).toEqual({ success: true })
  expect(await lastOf(id)).toMatchObject({ exitCode: 5 })
  expect(printed(id)).toContain('over')
})

test('what a command prints is kept, also once the system has cleaned up its temporary folder', async () => {
  const run = async () => {
    const request = { command: 'echo kept', metadata: { source: 'bash-tool' } }
    const { id, log = '' } = await app.invoke('ProcessManager.spawnProcess', request)
    await lastOf(id)
    return log
  }
  // Removes the folder that holds the log, so the second run has to create it again.
  await rm(dirname(await run()), { recursive: true })
  const log = await run()
  // A log that cannot be read yet gives the text of its error, which does not match, so the poll
  // tries again.
  await expect.poll(() => readFile(log, 'utf8').catch(String), SOON).toBe('kept\n')
})
