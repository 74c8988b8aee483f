/*
 * Calls the task tools through the registry, as an agent's run would, and compares the parsed JSON
 * answers. The application is started first, and the page's modules are loaded and the tools
 * registered once after that. Each test then gets a new chat session, whose id is the default
 * context of a call, so the tests share one application but not one list. The first test also
 * reads the tasks back over ipc, where they may arrive later than the tool's answer.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ToolContext } from './tool-types.ts'

let app: Application
let ipc: ToolContext['ipc']
let sessionId: string
/**
 * Only the type is taken here. A static import of the module would load it before the application
 * has started.
 */
let registry: typeof import('../agent/tool-registry.ts').toolRegistry

beforeAll(async () => {
  app = await startApplicationForPage()
  ipc = (await import('../../base/ipc/ipc-client.ts')).ipcClient
  registry = (await import('../agent/tool-registry.ts')).toolRegistry
  const { registerTaskTools } = await import('./task-tools.ts')
  registerTaskTools(registry)
})
afterAll(() => {
  ipc.close()
  return app.close()
})
beforeEach(async () => {
  sessionId = (await import('../../stores/chat-store.ts')).useChatStore.getState().createSession('tavrin')
})

/**
 * A failed call does not reject here: its answer is parsed like the others and holds an `error`,
 * which the last test compares.
 */
const run = async (name: string, input: Record<string, unknown>, context: object = { sessionId }) =>
  JSON.parse(String((await registry.execute(name, input, context as ToolContext)).content))
const create = async (subject: string, more?: object) =>
  (await run('TaskCreate', { subject, description: `To ${subject}`, ...more })).task_id as string
const update = (taskId: string, patch: object) => run('TaskUpdate', { taskId, ...patch })
const get = (taskId: string) => run('TaskGet', { taskId })

test('an agent keeps its list, and the database has it', async () => {
  const [build, try_, ship] = [await create('build'), await create('try'), await create('ship')]
  expect(build).toMatch(/^[\w-]{8}$/)
  // The repeated id is kept once and the unknown one stays, so `blocks` becomes [ship, 'unknown'].
  await update(build, { addBlocks: [ship, ship, 'unknown'], status: 'completed', owner: 'ann' })
  // The unknown status costs only a note. The rest of the same call still counts: the subject
  // becomes "send" and the blockers are added.
  const unclear = { addBlockedBy: [build, try_, 'unknown'], status: 'soon', subject: 'send' }
  expect((await update(ship, unclear)).note).toMatch(/^There is no status "soon"/)
  expect(await get(build)).toEqual({
    id: build,
    subject: 'build',
    description: 'To build',
    status: 'completed',
    owner: 'ann',
    blocks: [ship, 'unknown'],
    blockedBy: [],
  })
  // The list names only blockers that are still open: "build" is completed, so it is missing from
  // those of "send", while TaskGet goes on naming it.
  const task = { owner: null, status: 'pending', blockedBy: [] }
  expect(await run('TaskList', {})).toEqual({
    mode: 'standalone',
    total: 3,
    tasks: [
      { ...task, id: build, subject: 'build', owner: 'ann', status: 'completed' },
      { ...task, id: try_, subject: 'try' },
      { ...task, id: ship, subject: 'send', blockedBy: [try_, 'unknown'] },
    ],
  })

  // Deleting a task also takes its id out of the tasks that waited for it.
  expect(await update(try_, { status: 'deleted' })).toEqual({ success: true, task_id: try_, deleted: true })
  expect((await get(ship)).blockedBy).toEqual([build, 'unknown'])
  await vi.waitFor(async () => {
    const rows = await ipc.invoke('DbService.listTasksBySession', sessionId)
    expect(rows.map(({ id, subject }) => [id, subject])).toEqual([
      [build, 'build'],
      [ship, 'send'],
    ])
  }, SOON)
})

test('of the metadata, null removes a key and the rest is added', async () => {
  const id = await create('build', { metadata: { b: 1, c: 2 } })
  // From b: 1 and c: 2, the null removes b, a is added and c stays as it was.
  expect(await update(id, { metadata: { a: 1, b: null } })).toEqual({
    success: true,
    task_id: id,
    updated: { metadata: { a: 1, c: 2 } },
  })
})

test('a run sees the tasks of its session alone, and without one finds all that are known', async () => {
  const id = await create('build')
  const error = `Task "${id}" not found`
  expect(await run('TaskGet', { taskId: id }, { sessionId: 'other' })).toEqual({ error })
  expect(await run('TaskUpdate', { taskId: id, status: 'deleted' }, { sessionId: 'other' })).toEqual({
    error,
  })
  // This also shows that the deletion tried from the other session has left the task in place.
  expect(await run('TaskGet', { taskId: id }, {})).toMatchObject({ subject: 'build' })
  expect(await run('TaskCreate', { subject: 'x' }, {})).toEqual({
    error: 'No active session context for TaskCreate.',
  })
})
