/*
 * Tests the database service through requests to a running application, so that each answer has
 * passed the channel as well as the database. One application serves all the tests, and the rows
 * of one test are still there in the next. The tests therefore use ids of their own, and the later
 * ones count on their order: one expects sessions from before it, and the last one clears them.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { NewMessage, NewSession } from '#shared/stored-records.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

/**
 * The title repeats the id. `fields` come last and so win over the defaults.
 */
const session = (id: string, fields: Partial<NewSession> = {}): NewSession => ({
  id,
  title: id,
  mode: 'chat',
  createdAt: 1,
  updatedAt: 1,
  ...fields,
})
/**
 * The content is JSON, here a quoted string. The time 7 differs from that of `session`, which
 * shows where a session made for a message gets its times.
 */
const message = (id: string, sessionId: string, sortOrder: number): NewMessage => ({
  id,
  sessionId,
  role: 'user',
  content: `"${id}"`,
  createdAt: 7,
  sortOrder,
})
const idsOf = async (sessionId: string) =>
  (await app.invoke('DbService.listMessages', sessionId)).map(({ id }) => id)

test('a patch sets what it names, clears what is null and keeps what is undefined', async () => {
  await app.invoke(
    'DbService.createSession',
    session('patched', { icon: 'star', workingFolder: '/work', pinned: true, providerId: 'p' }),
  )
  // Each field stands for one rule: `icon` is cleared, `workingFolder` keeps `/work`, and `pinned`
  // falls back to 0, since its column answers a number. The foreign `id` must not rename the
  // session.
  const patch = {
    title: 'New',
    icon: null,
    workingFolder: undefined,
    pinned: null,
    updatedAt: 5,
    id: 'other',
  }
  expect(await app.invoke('DbService.updateSession', { id: 'patched', patch })).toEqual({ success: true })
  // An empty patch has no column to set and still succeeds; the `updated_at` of 5 below shows that
  // it changes nothing.
  expect(await app.invoke('DbService.updateSession', { id: 'patched', patch: {} })).toEqual({ success: true })
  // A patch for a session that does not exist is no failure either.
  expect(await app.invoke('DbService.updateSession', { id: 'nobody', patch })).toEqual({ success: true })
  expect(await app.invoke('DbService.getSession', 'patched')).toEqual({
    session: {
      id: 'patched',
      title: 'New',
      mode: 'chat',
      created_at: 1,
      updated_at: 5,
      working_folder: '/work',
      pinned: 0,
      icon: null,
      plugin_id: null,
      external_chat_id: null,
      chat_person: null,
      holds_chat: 0,
      plan_id: null,
      provider_id: 'p',
      model_id: null,
      ssh_connection_id: null,
      plan_mode: 0,
    },
    messages: [],
  })
})

test('a message creates the session it lacks and replaces one of the same id', async () => {
  await app.invoke('DbService.addMessage', { ...message('a', 'made', 0), usage: '{"inputTokens":1}' })
  // The second message has no `usage`. The null below shows that the row is replaced as a whole
  // and not merged with the first one.
  await app.invoke('DbService.addMessage', { ...message('a', 'made', 3), content: '"second"' })
  expect(await app.invoke('DbService.getSession', 'made')).toMatchObject({
    session: { title: 'New Conversation', mode: 'chat', created_at: 7, updated_at: 7, pinned: 0 },
    messages: [
      {
        id: 'a',
        session_id: 'made',
        role: 'user',
        content: '"second"',
        created_at: 7,
        usage: null,
        sort_order: 3,
      },
    ],
  })
})

test('a transcript is cut at a position, and replaced as a whole or not at all', async () => {
  for (const [order, id] of ['c0', 'c1', 'c2'].entries())
    await app.invoke('DbService.addMessage', message(id, 'cut', order))
  // The positions are 0 to 2, so a cut from 3 removes nothing.
  await app.invoke('DbService.truncateMessagesFrom', { sessionId: 'cut', fromSortOrder: 3 })
  expect(await idsOf('cut')).toEqual(['c0', 'c1', 'c2'])
  // The position itself is part of the cut: from 1 on, both `c1` and `c2` go.
  await app.invoke('DbService.truncateMessagesFrom', { sessionId: 'cut', fromSortOrder: 1 })
  expect(await idsOf('cut')).toEqual(['c0'])

  // The cast gets a message without a role past the types, so that the database itself refuses it.
  // It stands behind a valid one: were the messages stored one by one, `c0` would be gone and `n0`
  // there by then.
  const impossible = { ...message('n1', 'cut', 1), role: undefined as unknown as string }
  await expect(
    app.invoke('DbService.replaceMessages', {
      sessionId: 'cut',
      messages: [message('n0', 'cut', 0), impossible],
    }),
  ).rejects.toThrow('NOT NULL constraint failed')
  expect(await idsOf('cut')).toEqual(['c0'])
  // Given in reverse, they come back by `sortOrder`.
  const messages = [message('n1', 'cut', 1), message('n0', 'cut', 0)]
  await app.invoke('DbService.replaceMessages', { sessionId: 'cut', messages })
  expect(await idsOf('cut')).toEqual(['n0', 'n1'])
  expect(await app.invoke('DbService.countMessages', 'cut')).toBe(2)
})

test('what belongs to a session goes with it, and its jobs stay', async () => {
  await app.invoke('DbService.createSession', session('owner'))
  await app.invoke('DbService.addMessage', message('o', 'owner', 0))
  const times = { createdAt: 1, updatedAt: 1 }
  await app.invoke('DbService.createPlan', { id: 'plan', sessionId: 'owner', title: 'Plan', ...times })
  const task = {
    id: 'task',
    sessionId: 'owner',
    planId: 'plan',
    subject: 'S',
    description: '',
    sortOrder: 0,
    ...times,
  }
  await app.invoke('DbService.createTask', { ...task, blocks: ['x'], metadata: { a: 1 } })
  // The patch names `blockedBy` and `metadata` alone, so `blocks` has to keep its `["x"]`. Lists
  // are stored as JSON text.
  await app.invoke('DbService.updateTask', { id: 'task', patch: { blockedBy: ['y'], metadata: null } })
  expect(await app.invoke('DbService.getTask', 'task')).toMatchObject({
    blocks: '["x"]',
    blocked_by: '["y"]',
    metadata: null,
    status: 'pending',
  })
  // Deleting a plan frees its task and does not delete it. The plan is then made anew, so that the
  // session has one to take along; the task now hangs on the session alone.
  await app.invoke('DbService.deletePlan', 'plan')
  expect(await app.invoke('DbService.getTask', 'task')).toMatchObject({ plan_id: null })
  await app.invoke('DbService.createPlan', { id: 'plan', sessionId: 'owner', title: 'Plan', ...times })

  // A second connection to the same file puts in the job and later looks at it, past the service.
  const db = new DatabaseSync(join(app.dataDir, 'data.db'))
  db.exec(`INSERT INTO cron_jobs (id, name, schedule_kind, prompt, session_id, created_at, updated_at)
           VALUES ('job', 'Job', 'cron', 'Go', 'owner', 1, 1)`)
  await app.invoke('DbService.deleteSession', 'owner')
  expect(await app.invoke('DbService.getSession', 'owner')).toBeNull()
  expect(await app.invoke('DbService.listMessages', 'owner')).toEqual([])
  expect(await app.invoke('DbService.getPlan', 'plan')).toBeNull()
  expect(await app.invoke('DbService.getTask', 'task')).toBeNull()
  expect(db.prepare('SELECT id, session_id FROM cron_jobs').all()).toEqual([{ id: 'job', session_id: null }])
  db.close()
})

test('a write that cannot be done fails its request', async () => {
  await app.invoke('DbService.createSession', session('once'))
  // Creating does not replace: the same id a second time is an error.
  await expect(app.invoke('DbService.createSession', session('once'))).rejects.toThrow('UNIQUE')
  // Unlike a message, a plan does not create the session it lacks.
  const plan = { id: 'p', sessionId: 'nobody', title: 'Plan', createdAt: 1, updatedAt: 1 }
  await expect(app.invoke('DbService.createPlan', plan)).rejects.toThrow('FOREIGN KEY')
})

test('one row with an impossible time hides none of the others', async () => {
  // 1.7e18 lies far above 2^53, about 9.0e15, up to which a JavaScript number holds every integer
  // exactly.
  await app.invoke('DbService.createSession', session('nanoseconds', { updatedAt: 1.7e18 }))
  const [first, ...others] = await app.invoke('DbService.listSessions')
  expect(first).toMatchObject({ id: 'nanoseconds', updated_at: 1.7e18, message_count: 0 })
  expect(others).not.toEqual([])
  // Its time would otherwise put it first in the list of the next test.
  await app.invoke('DbService.deleteSession', 'nanoseconds')
})

test('clearing everything leaves the conversations of bots', async () => {
  await app.invoke('DbService.createSession', session('older', { updatedAt: 20 }))
  await app.invoke('DbService.createSession', session('bot', { pluginId: 'b', updatedAt: 10 }))
  await app.invoke('DbService.addMessage', message('b', 'bot', 0))
  // The times 20 and 10 put these two ahead of what the earlier tests have left behind.
  const listed = (await app.invoke('DbService.listSessions')).slice(0, 2)
  expect(listed.map((row) => [row.id, row.message_count])).toEqual([
    ['older', 0],
    ['bot', 1],
  ])
  // The session with a `pluginId` stays together with its message; `older` and the rest go.
  await app.invoke('DbService.clearAllSessions')
  expect((await app.invoke('DbService.listSessions')).map(({ id }) => id)).toEqual(['bot'])
  expect(await idsOf('bot')).toEqual(['b'])
})
