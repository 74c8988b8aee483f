/*
 * Runs the task store against a started application whose database outlives the page. One
 * application serves the whole file, while `page` holds the store modules and is replaced by
 * `reload`, which then loads the list of the current session anew. Each test gets its own session,
 * so tasks left by earlier tests stay out of its lists. Actions are called through `page.tasks`,
 * while changing state is read through `page.store`.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { openReloadablePage } from '#tests/support/reloadable-page.ts'

let app: Application
let page: Awaited<ReturnType<typeof openPage>>
let sessionId: string

beforeAll(async () => {
  app = await startApplicationForPage()
  page = await openPage()
})
afterAll(async () => {
  await page.end()
  await app.close()
})
beforeEach(() => {
  sessionId = page.chat.createSession('tavrin')
})

/**
 * `chat` and `tasks` are snapshots taken here. Their actions go on working, but their data fields
 * do not follow later changes, hence `store` for reading state.
 */
async function openPage() {
  const page = await openReloadablePage()
  const { useChatStore } = await import('./chat-store.ts')
  const { useTaskStore } = await import('./task-store.ts')
  return { ...page, chat: useChatStore.getState(), store: useTaskStore, tasks: useTaskStore.getState() }
}

/**
 * Assigns the shared `page` anew, so a test must go through that variable afterwards and not keep
 * actions from the old page.
 */
async function reload() {
  await page.end()
  page = await openPage()
  await page.tasks.loadTasksForSession(sessionId)
}

/**
 * The session is part of the id, so tests can use the same short names without clashing in the
 * shared database.
 */
function add(id: string, session = sessionId) {
  const task = { id: `${session}-${id}`, sessionId: session, subject: id, description: '' }
  return page.tasks.addTask({ ...task, status: 'pending', owner: null })
}

test('the list is there after a reload as it was, and deleted tasks have left no link and no gap', async () => {
  const [measure, dig, feed, plant, water] = [
    add('measure'),
    add('dig'),
    add('feed'),
    add('plant'),
    add('water'),
  ]
  page.tasks.updateTask(measure.id, { blocks: [dig.id] })
  page.tasks.updateTask(plant.id, { blockedBy: [dig.id], blocks: [water.id], metadata: { tree: 'oak' } })
  page.tasks.updateTask(water.id, {
    blockedBy: [dig.id, plant.id],
    status: 'in_progress',
    activeForm: 'Watering',
  })
  // The second attempt on `dig` answers false because it is already gone. `measure`, `plant` and
  // `water` all named it in their links.
  expect([dig, feed, dig].map(({ id }) => page.tasks.deleteTask(id))).toEqual([true, true, false])
  add('harvest')

  const before = page.tasks.getTasks()
  // An array given to `toMatchObject` must also match in length and order, so a leftover `dig` or
  // `feed` would fail here.
  expect(before).toMatchObject([
    { subject: 'measure', blocks: [] },
    { subject: 'plant', blockedBy: [], blocks: [water.id], metadata: { tree: 'oak' } },
    { subject: 'water', blockedBy: [plant.id], blocks: [], status: 'in_progress' },
    { subject: 'harvest' },
  ])
  await reload()
  expect(page.tasks.getTasks()).toEqual(before)
})

test('a task of another session changes its own list only', () => {
  const here = add('here')
  const other = page.chat.createSession('chat')
  page.chat.setActiveSession(sessionId)
  const shown = page.store.getState().tasks
  const there = add('there', other)
  // `toBe` compares identity: even an equal copy of the list would fail, so the shown state must
  // not be replaced at all.
  expect(page.store.getState().tasks).toBe(shown)
  page.tasks.updateTask(there.id, { status: 'completed' })
  expect(page.tasks.getTasksBySession(other)).toMatchObject([{ subject: 'there', status: 'completed' }])
  expect(page.tasks.getTasksBySession(sessionId)).toEqual([here])
  expect(page.tasks.getTask(there.id)?.status).toBe('completed')
  expect(page.tasks.getTasksBySession('never seen')).toEqual([])
})

test('a cleared conversation goes on showing its own tasks, whoever adds one first', () => {
  const other = page.chat.createSession('chat')
  page.chat.setActiveSession(sessionId)
  page.chat.clearSessionMessages(sessionId)
  // The other session adds first, while the shown list is empty. The list must stay empty and not
  // switch to that session.
  add('there', other)
  expect(page.store.getState().tasks).toEqual([])
  const here = add('here')
  expect(page.store.getState().tasks).toEqual([here])
})

test('empty and damaged texts in place of links and metadata do not keep a list from being read', async () => {
  const before = [add('older'), add('newer')]
  // The answer is not used. Awaiting this request, sent after both adds, lets the database service
  // reply before the file is opened directly.
  await page.ipcClient.invoke('DbService.listTasksBySession', sessionId)
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  // None of the three values is valid JSON: two are empty and `[` is cut off. Without a WHERE
  // clause this hits the rows of earlier tests too.
  disk.prepare("UPDATE tasks SET blocks = '', blocked_by = '[', metadata = ''").run()
  disk.close()
  await reload()
  expect(page.tasks.getTasks()).toEqual(before)
})

test('with no list on screen, the first task brings its own', () => {
  page.tasks.clearTasks()
  const task = add('first')
  expect(page.store.getState()).toMatchObject({ currentSessionId: sessionId, tasks: [task] })
})

test('a task that is added while its list loads stays', async () => {
  add('before')
  await reload()
  // Deliberately not awaited yet, so that the add below happens while the load is still pending.
  const loading = page.tasks.loadTasksForSession(sessionId)
  add('meanwhile')
  await loading
  expect(page.tasks.getTasks().map(({ subject }) => subject)).toEqual(['before', 'meanwhile'])
})

test('an update writes only what it names', async () => {
  const { id } = add('write')
  // The spy still passes calls on to the real `invoke`, so the update also reaches the host.
  const requests = vi.spyOn(page.ipcClient, 'invoke')
  page.tasks.updateTask(id, { status: 'completed' })
  const patch = { status: 'completed', updatedAt: expect.any(Number) }
  // The patch is compared whole, so an extra field such as an unchanged `subject` would fail. Only
  // the time is left open.
  expect(requests).toHaveBeenLastCalledWith('DbService.updateTask', { id, patch })
  requests.mockRestore()
})
