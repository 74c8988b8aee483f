/*
 * Exercises the job tools and Notify against a running application, through the same registry that
 * agents call. All tests share one application and one set of modules, which are loaded before the
 * first test, so jobs, notices and the state of the panel carry over unless something clears them.
 * A call goes through a helper that returns the tool's JSON answer, in which a failure shows as an
 * `error` field. What a call has stored is then read back with CronList, since its answer alone
 * would not prove what the host keeps.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { beginPage, startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ToolContext } from './tool-types.ts'

let app: Application
let parts: Awaited<ReturnType<typeof loadParts>>
// The order counts: the page's modules are imported only once the application has started, which
// is why the imports at the top bring in nothing but types and test helpers.
beforeAll(async () => {
  app = await startApplicationForPage()
  parts = await loadParts()
  await parts.registerAllTools()
  await beginPage()
})
afterAll(async () => {
  parts.ipcClient.close()
  await app.close()
})
// A call without a bot lists the jobs of everybody, those made in chats included, so this leaves
// none for the next test's totals and limits. The notices about these removals stay in their
// store.
afterEach(async () => {
  for (const { id } of (await run('CronList')).jobs) await run('CronRemove', { jobId: id })
})

async function loadParts() {
  return {
    ...(await import('../../base/ipc/ipc-client.ts')),
    ...(await import('../../stores/chat-store.ts')),
    ...(await import('../../stores/notify-store.ts')),
    ...(await import('../../stores/ui-store.ts')),
    ...(await import('../../components/notices/host-notices.ts')),
    ...(await import('../agent/tool-registry.ts')),
    ...(await import('./families.ts')),
  }
}

/**
 * Runs a tool as a model would. Without a `context` the call has no bot and no conversation, so it
 * counts as the owner's. The context is spread last and can replace the signal or the client.
 */
async function run(tool: string, input: object = {}, context: Partial<ToolContext> = {}) {
  const { toolRegistry, ipcClient } = parts
  const { signal } = new AbortController()
  const given = { ...input } as Record<string, unknown>
  const { content } = await toolRegistry.execute(tool, given, { signal, ipc: ipcClient, ...context })
  return JSON.parse(String(content))
}

const TASK = { name: 'Job', prompt: 'Go' }
const LOCAL = Intl.DateTimeFormat().resolvedOptions().timeZone
const inOneYear = `${new Date().getFullYear() + 1}-06-01T09:00`
/**
 * Compares when the answer is checked, not when the table below is built. With "+10m" the stored
 * time may differ from now plus 600000 ms by less than 10 s.
 */
const fromNow = (ms: number) => expect.toSatisfy((at: number) => Math.abs(at - Date.now() - ms) < 10_000)

// A string is part of the expected error, an object is part of the stored schedule. For "+2 HRS"
// the unit is cut to "h", giving 2 * 3600000. For 09:00 in Shanghai, the first guess is 01:00Z,
// where the clock there shows 09:00, so it stands. An offset returns before the zone is looked at,
// so "+10m" passes even with "CST".
test.each<[schedule: object, expected: object | string]>([
  [{ kind: 'at', at: '+10m' }, { at: fromNow(600_000) }],
  [{ kind: 'at', at: '+2 HRS' }, { at: fromNow(7_200_000) }],
  [{ kind: 'at', at: inOneYear }, { at: new Date(inOneYear).getTime() }],
  [{ kind: 'at', at: '2099-01-05T09:00', tz: 'Asia/Shanghai' }, { at: Date.parse('2099-01-05T01:00Z') }],
  [{ kind: 'at', at: 'tomorrow 9am' }, 'Invalid schedule.at value: "tomorrow 9am"'],
  [{ kind: 'at', at: '2099-01-05T09:00', tz: 'BST' }, '"BST" can be several time zones.'],
  [{ kind: 'at', at: '2099-01-05 09:00 CST' }, '"CST" can be several time zones.'],
  [{ kind: 'at', at: '2099-01-05 09:00', tz: 'Asia/Shanghai' }, { at: Date.parse('2099-01-05T01:00Z') }],
  [{ kind: 'at', at: '+10m', tz: 'CST' }, { at: fromNow(600_000) }],
  [{ kind: 'at', at: '2099-01-05' }, '"2099-01-05" has no time of day. Give one: "2099-01-05T09:00".'],
  [{ kind: 'at', at: '2020-01-01T09:00' }, 'The timestamp "2020-01-01T09:00" is in the past'],
  [{ kind: 'every', every: 1800 }, 'schedule.every is in milliseconds'],
  [{ kind: 'every', every: 1_800_000 }, { every: 1_800_000 }],
  [
    { kind: 'cron', expr: '0 8 * * *' },
    { expr: '0 8 * * *', tz: LOCAL },
  ],
  [{ kind: 'cron', expr: '0 8 * * *', tz: 'Asia/Shanghai' }, { tz: 'Asia/Shanghai' }],
  [{ kind: 'cron', expr: '*/5 * * * * *' }, 'A job may run once a minute at most'],
  [{}, 'schedule.kind is required'],
])('the schedule %j, new or for a job that there is', async (schedule, expected) => {
  // One minute is the shortest interval allowed, so this job is accepted and can then be changed.
  const { jobId } = await run('CronAdd', { ...TASK, schedule: { kind: 'every', every: 60_000 } })
  const added = await run('CronAdd', { ...TASK, schedule })
  const changed = await run('CronUpdate', { jobId, patch: { schedule } })
  if (typeof expected === 'string') {
    expect([added.error, changed.error]).toEqual([1, 2].map(() => expect.stringContaining(expected)))
    return
  }
  for (const answer of [added, changed]) {
    expect(answer).toMatchObject({ success: true, next: expect.stringMatching(/\d\d:\d\d:\d\d/) })
    const { next } = answer
    // The time of the next run must be the same in the answer and in the list, so both calls have
    // to report what the host keeps.
    expect(await run('CronList', { jobId: answer.jobId })).toMatchObject({ schedule: expected, next })
  }
})

test('what a job has no place for is refused', async () => {
  const schedule = { kind: 'cron', expr: '0 8 * * *' }
  const elsewhere = { ...TASK, schedule, deliveryMode: 'chat' }
  const modes = 'deliveryMode must be "desktop", "session" or "none"'
  expect(await run('CronAdd', elsewhere)).toEqual({ error: modes })
  const { jobId } = await run('CronAdd', { ...TASK, schedule })
  const change = async (patch: object) => (await run('CronUpdate', { jobId, patch })).error
  expect(await change({ deliveryMode: 'chat' })).toBe(modes)
  expect(await change({ expr: '0 9 * * *' })).toContain('"expr"')
})

test('a long prompt can be read whole before it is changed, and after the job was removed', async () => {
  // This makes 280 characters, well over the 100 that the list shows of each prompt.
  const prompt = 'Look at this. '.repeat(20)
  const { jobId } = await run('CronAdd', { ...TASK, prompt, schedule: { kind: 'at', at: '+1d' } })
  expect((await run('CronList')).jobs).toMatchObject([{ prompt: prompt.slice(0, 100), lastFiredAt: null }])
  expect(await run('CronList', { jobId })).toMatchObject({ prompt })
  expect(await run('CronRemove', { jobId })).toMatchObject({ removed: { name: 'Job', prompt } })
  // Nobody was asked about the removal, so a notice can undo it.
  const notice = parts.useNotifyStore.getState().items.at(-1)
  expect(notice).toMatchObject({ body: 'Job', persistent: true })
  notice?.actions?.[0]?.onClick()
  // The click is not awaited, so the list is asked until the job is back. It must return under its
  // old id.
  await vi.waitFor(async () => expect(await run('CronList', { jobId })).toMatchObject({ prompt }), SOON)
})

test('who changes a job that is paused is told that it stays so', async () => {
  const schedule = { kind: 'cron', expr: '0 8 * * *' }
  const { jobId } = await run('CronAdd', { ...TASK, schedule })
  const change = (patch: object) => run('CronUpdate', { jobId, patch })
  expect(await change({ enabled: false })).toMatchObject({ note: expect.stringContaining('paused') })
  // This patch says nothing of `enabled`, so the note has to come from the stored job.
  expect(await change({ schedule })).toMatchObject({ note: expect.stringContaining('paused') })
  expect(await change({ enabled: true })).not.toHaveProperty('note')
})

test('a new job shows beside its own conversation only, and takes no folder of a server for one of this machine', async () => {
  const schedule = { kind: 'at', at: '+1d' }
  const { useChatStore, useUIStore } = parts
  // The session created last is the active one, so `behind` is not on screen.
  const [behind, shown] = [1, 2].map(() => useChatStore.getState().createSession('tavrin'))
  await Promise.all([behind, shown].map((id) => useChatStore.getState().whenStored(String(id))))
  const place = { workingFolder: '/srv/data', sshConnectionId: 'server' }
  const far = await run('CronAdd', { ...TASK, schedule }, { sessionId: behind, ...place })
  expect(far.note).toContain('own machine')
  // Must be checked before the next job is added, since that one opens the panel.
  expect(useUIStore.getState().rightPanelTab).not.toBe('cron')
  const near = await run('CronAdd', { ...TASK, schedule }, { sessionId: shown, workingFolder: '/srv/data' })
  expect(useUIStore.getState()).toMatchObject({ rightPanelTab: 'cron', rightPanelOpen: true })
  expect(await run('CronList', { jobId: far.jobId })).not.toHaveProperty('workingFolder')
  expect(await run('CronList', { jobId: near.jobId })).toMatchObject({ workingFolder: '/srv/data' })
  // The path is relative to the conversation's folder, and not to that in which the host happens to run.
  const patch = { workingFolder: 'mail' }
  await run('CronUpdate', { jobId: near.jobId, patch }, { workingFolder: '/srv/data' })
  expect(await run('CronList', { jobId: near.jobId })).toMatchObject({ workingFolder: '/srv/data/mail' })

  // People in a bot's chat reach the jobs that were made there, and not those that its owner has made beside them.
  const bot = { id: 'bot', chatId: 'oc_1', permissions: {} } as ToolContext['bot']
  const chat = { sessionId: behind, bot }
  // The wish names another bot and another conversation. Both must give way to those of the chat.
  const wish = { ...TASK, schedule, pluginId: 'another', deliveryTarget: shown }
  const { jobId } = await run('CronAdd', wish, chat)
  expect(await run('CronList', { jobId }, chat)).toMatchObject({ pluginId: 'bot', deliveryTarget: behind })
  // Three jobs exist by now, but the other two are the owner's.
  expect((await run('CronList', {}, chat)).total).toBe(1)
  for (const tool of ['CronUpdate', 'CronRemove', 'CronList']) {
    const answer = await run(tool, { jobId: near.jobId, patch: { prompt: 'Other' } }, chat)
    // The owner's job gets the same answer as an id that does not exist, so the chat learns
    // nothing of it.
    expect(answer.error).toBe(`Job "${near.jobId}" not found`)
  }
})

test('what comes more than once a day has measure, in however many groups, and leaves room for others', async () => {
  // The default runs at a single minute, which passes the hourly limit, but in ten hours of a day,
  // so it counts as coming more than once a day.
  const ask = async (chatId: string, senderId?: string, expr = '0 8-17 * * 1-5') => {
    const bot = { id: 'bot', chatId, senderId, permissions: {} } as ToolContext['bot']
    const { error } = await run('CronAdd', { ...TASK, schedule: { kind: 'cron', expr } }, { bot })
    return error
  }
  // Each group gets one job, so the refusal that follows can only come from counting ada's jobs
  // across chats.
  for (let count = 0; count < 5; count++) expect(await ask(`group ${count}`, 'ada')).toBeUndefined()
  expect(await ask('group 6', 'ada')).toContain('5 jobs that come more than once a day')
  expect(await ask('group 6', 'bob')).toBeUndefined()
  // Some platforms do not tell who has written.
  expect(await ask('group 7')).toBeUndefined()
  // Jobs that come once a year, as for birthdays, are not limited to five.
  for (let month = 1; month < 9; month++)
    expect(await ask('group 6', 'ada', `0 9 12 ${month} *`)).toBeUndefined()
})

// A duration that is missing, too short or too long becomes 5000 ms, while 8000 is kept.
test.each([
  [undefined, 5000],
  [10, 5000],
  [2 ** 32, 5000],
  [8000, 8000],
])('a notice with the duration %s stays for %i ms', async (duration, expected) => {
  const stop = parts.showHostNotices()
  // The match below expects exactly one notice, so those left by earlier removals have to go
  // first.
  parts.useNotifyStore.setState({ items: [] })
  expect(await run('Notify', { title: 'T', body: 'B', duration })).toEqual({
    success: true,
    title: 'T',
    body: 'B',
  })
  await vi.waitFor(() =>
    expect(parts.useNotifyStore.getState().items).toMatchObject([{ duration: expected, persistent: false }]),
  )
  stop()
})
