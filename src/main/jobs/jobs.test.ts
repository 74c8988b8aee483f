/** The host's own scheduler and database behind the real channel, with a clock that the test sets. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  type CronFiredEvent,
  type CronJob,
  type CronSchedule,
  CUT_OFF,
  MISSED,
  type NewCronJob,
} from '#shared/services/jobs.ts'
import { connect } from '#tests/support/application.ts'
import { createChannel } from '../channel/channel.ts'
import { startPageServer } from '../channel/server.ts'
import { findJob, insertJob, listRuns, type StoredJob } from '../db/jobs.ts'
import { registerDbHandlers } from '../ipc/db.ts'
import { createStopping } from '../stopping.ts'
import { registerJobHandlers } from './jobs.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const TASK = { name: 'Job', prompt: 'Go', madeBy: 'owner' as const }

let home: string
let host: Awaited<ReturnType<typeof startHost>>

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  setClock('2026-12-01T12:00:00Z')
  host = await startHost()
})
afterEach(async () => {
  await host.stop()
  vi.useRealTimers()
  await rm(home, { recursive: true, force: true })
})

const setClock = (time: string) =>
  vi.useFakeTimers({ now: Date.parse(time), toFake: ['Date', 'setTimeout', 'clearTimeout'] })

/** The jobs that fired, and when. */
let fired: [name: string, time: string][]

async function startHost() {
  const channel = createChannel()
  const { emit } = channel
  fired = []
  channel.emit = (name, payload) => {
    if (name === 'CronScheduler.jobFired')
      fired.push([(payload as CronFiredEvent).name, new Date().toISOString()])
    emit(name, payload)
  }
  const { whenStopping, stopServices } = createStopping()
  const services = { channel, afterStart: () => undefined, whenStopping }
  registerDbHandlers(services)
  await registerJobHandlers(services as unknown as Parameters<typeof registerJobHandlers>[0])
  const server = await startPageServer(channel, { page: { directory: home }, dataDir: home })
  return {
    openPage: () => openPage(server.address),
    hasPage: channel.hasPage,
    async stop() {
      server.close()
      const stopped = stopServices()
      vi.advanceTimersByTime(0)
      await stopped
    },
  }
}

/** A page that carries jobs out. */
async function openPage(address: string) {
  const { invoke, on, close } = connect(address)
  const open: CronFiredEvent[] = []
  on('CronScheduler.jobFired', (event) => open.push(event))
  const { results } = await invoke('CronScheduler.takeOver', { running: [] })
  const add = async (job: Partial<NewCronJob> & { schedule: CronSchedule }) => {
    const answer = await invoke('CronScheduler.addJob', { ...TASK, ...job })
    if (answer.error !== undefined) throw new Error(answer.error)
    return answer.jobId
  }
  const list = async () => (await invoke('CronScheduler.listJobs')) as CronJob[]
  return {
    ...{ invoke, on, close, results, add, list },
    begin: (jobId: string, runId: string) =>
      invoke('CronScheduler.listRuns', { __create: true, jobId, runId }),
    end: (jobId: string, status: 'success' | 'error' = 'success', runId = `run-${jobId}`) =>
      invoke('CronScheduler.markFinished', { jobId, runId, startedAt: 1, status, toolCallCount: 0 }),
    /** Lets time pass. Each job that fires ends at once. */
    async pass(time: number) {
      for (const end = Date.now() + time; Date.now() < end; ) {
        vi.advanceTimersByTime(Math.min(DAY / 2, end - Date.now()))
        // Once this request is answered, the page has heard of all jobs that fired before it.
        await list()
        for (const { jobId } of open.splice(0)) await invoke('CronScheduler.markFinished', { jobId })
      }
    },
  }
}

const BERLIN = { tz: 'Europe/Berlin' }

test.each<[name: string, from: string, schedule: CronSchedule, days: number, fires: string[]]>([
  [
    'daily at 8 when summer begins',
    '2026-03-27T12:00:00Z',
    { kind: 'cron', expr: '0 8 * * *', ...BERLIN },
    3,
    ['2026-03-28T07:00:00.000Z', '2026-03-29T06:00:00.000Z', '2026-03-30T06:00:00.000Z'],
  ],
  [
    'twice a day when an hour comes twice',
    '2026-10-24T13:00:00Z',
    { kind: 'cron', expr: '30 2,14 * * *', ...BERLIN },
    1,
    ['2026-10-25T00:30:00.000Z'],
  ],
  [
    'at a time that the clock skips',
    '2026-03-28T12:00:00Z',
    { kind: 'cron', expr: '30 2 * * *', ...BERLIN },
    1,
    ['2026-03-29T01:00:00.000Z'],
  ],
  [
    'every 30 days',
    '2026-12-01T12:00:00Z',
    { kind: 'every', every: 30 * DAY },
    61,
    ['2026-12-31T12:00:00.000Z', '2027-01-30T12:00:00.000Z'],
  ],
  [
    'once in 40 days',
    '2026-12-01T12:00:00Z',
    { kind: 'at', at: '2027-01-10T12:00:00Z' },
    41,
    ['2027-01-10T12:00:00.000Z'],
  ],
])('%s', async (name, from, schedule, days, fires) => {
  vi.setSystemTime(from)
  const page = await host.openPage()
  await page.add({ name, schedule })
  await page.pass(days * DAY)
  expect(fired).toEqual(fires.map((time) => [name, time]))
})

test('what people of a chat have planned comes once an hour at most, also when it was planned otherwise before', async () => {
  let page = await host.openPage()
  const maker = { pluginId: 'bot', pluginChatId: 'oc_1', madeBy: 'chat' as const }
  await page.add({ name: 'minutes', schedule: { kind: 'every', every: MINUTE }, ...maker })
  await page.add({ name: 'half', schedule: { kind: 'cron', expr: '15,45 * * * *' }, ...maker })
  await page.add({ name: 'own', schedule: { kind: 'every', every: HOUR / 2 } })
  await page.pass(HOUR / 2)
  expect((await page.list()).map(({ nextAt }) => new Date(nextAt ?? 0).toISOString())).toEqual([
    '2026-12-01T13:00:00.000Z',
    '2026-12-01T13:15:00.000Z',
    '2026-12-01T13:00:00.000Z',
  ])
  // After a new start, these jobs get no second turn in the same hour, and the times that were left out do not count as
  // missed.
  page.close()
  await host.stop()
  vi.setSystemTime('2026-12-01T12:50:00Z')
  host = await startHost()
  page = await host.openPage()
  expect(page.results).toEqual([])
  for (let count = 0; count < 12; count++) await page.pass(10 * MINUTE)
  const times = Object.groupBy(fired, ([name]) => name)
  expect(times.minutes?.map(([, time]) => time)).toEqual([
    '2026-12-01T13:00:00.000Z',
    '2026-12-01T14:00:00.000Z',
  ])
  expect(times.half?.map(([, time]) => time)).toEqual([
    '2026-12-01T13:15:00.000Z',
    '2026-12-01T14:15:00.000Z',
  ])
})

test('a job whose chat takes no results any more is switched off, and goes on for whoever wants it again', async () => {
  let page = await host.openPage()
  const maker = { pluginId: 'bot', pluginChatId: 'oc_1', madeBy: 'chat' as const }
  const jobId = await page.add({ schedule: { kind: 'every', every: HOUR }, ...maker })
  let number = 0
  const tell = async (what: 'arrived' | 'lost') => {
    const run = { jobId, runId: `run-${++number}`, status: 'success' as const }
    await page.invoke('CronScheduler.markFinished', { ...run, result: 'waiting' })
    await page.invoke('CronScheduler.noteResult', { ...run, what })
    return (await page.list()).map(({ enabled, scheduled }) => enabled && scheduled)
  }
  const told = []
  for (const what of ['lost', 'lost', 'arrived', 'lost', 'lost'] as const) told.push(...(await tell(what)))
  expect(told).toEqual([true, true, true, true, true])
  page.close()
  await host.stop()
  host = await startHost()
  page = await host.openPage()
  expect(await tell('lost')).toEqual([false])
  await page.invoke('CronScheduler.updateJob', { jobId, patch: { enabled: true } })
  expect(await tell('arrived')).toEqual([true])
})

test('a machine that slept runs once on waking what was due, and a clock that is put right loses no time', async () => {
  const page = await host.openPage()
  await page.add({ name: 'hourly', schedule: { kind: 'cron', expr: '0 * * * *' } })
  await page.add({ name: 'half', schedule: { kind: 'every', every: HOUR / 2 } })
  await page.add({ name: 'once', schedule: { kind: 'at', at: Date.now() + 2 * HOUR } })
  // The clock jumps and no timer runs, as when a machine has slept.
  vi.setSystemTime('2026-12-01T20:10:00Z')
  await page.pass(MINUTE)
  expect(fired.map(([name]) => name).sort()).toEqual(['half', 'hourly', 'once'])
  await page.pass(20 * MINUTE)
  expect(fired.slice(3)).toEqual([['half', '2026-12-01T20:30:00.000Z']])

  vi.setSystemTime('2026-12-01T14:50:00Z')
  await page.pass(20 * MINUTE)
  expect(fired.slice(4).sort()).toEqual([
    ['half', '2026-12-01T15:00:00.000Z'],
    ['hourly', '2026-12-01T15:00:00.000Z'],
  ])
})

test('what was due while the application was closed is told, and periods go on where they were', async () => {
  let page = await host.openPage()
  const daily = await page.add({ name: 'daily', schedule: { kind: 'cron', expr: '0 8 * * *' } })
  await page.add({ name: 'a day', schedule: { kind: 'every', every: DAY } })
  await page.add({ name: 'once', schedule: { kind: 'at', at: Date.now() + HOUR } })
  const kept = { deleteAfterRun: false, schedule: { kind: 'at' as const, at: Date.now() + HOUR } }
  await page.add({ name: 'once, kept', ...kept })
  // An older version took any name for a time zone. Such a job must not keep the others from their time.
  const [, , , old] = await page.list()
  if (old) insertJob({ ...old, ...old.schedule, id: 'odd', name: 'odd', tz: 'Mars/Base' })
  await page.invoke('CronScheduler.runJobNow', { jobId: daily })
  await page.begin(daily, 'cut-off')
  page.close()
  await host.stop()

  vi.setSystemTime('2026-12-02T08:30:00Z')
  host = await startHost()
  page = await host.openPage()
  const lost = ['once', 'once, kept', 'daily'].map((name) => ({
    ...{ job: { name, prompt: 'Go' }, run: { error: MISSED }, result: 'unread' },
  }))
  expect(page.results).toMatchObject(lost)
  await page.invoke('CronScheduler.noteResult', { jobId: daily, what: 'closed' })
  page.close()
  await host.stop()
  host = await startHost()
  page = await host.openPage()
  // A missed time whose notice was closed is not reported again.
  expect(page.results).toMatchObject(lost.slice(0, -1))
  expect(page.results).toHaveLength(2)
  const missed = Object.fromEntries((await page.list()).map(({ name, missedAt }) => [name, missedAt]))
  expect(missed).toEqual({
    daily: Date.parse('2026-12-02T08:00:00Z'),
    'once, kept': Date.parse('2026-12-01T13:00:00Z'),
    once: undefined,
    'a day': undefined,
    odd: undefined,
  })
  expect(await page.invoke('CronScheduler.listRuns', { jobId: daily })).toMatchObject([
    { startedAt: Date.parse('2026-12-02T08:00:00Z'), error: MISSED },
    { id: 'cut-off', status: 'aborted', error: CUT_OFF },
  ])
  expect((await page.list()).find(({ id }) => id === daily)).toMatchObject({ lastStatus: 'aborted' })
  await page.invoke('CronScheduler.runJobNow', { jobId: daily })
  expect((await page.list()).find(({ id }) => id === daily)).not.toHaveProperty('missedAt')
  await page.pass(4 * HOUR)
  expect(fired).toEqual([
    ['daily', '2026-12-02T08:30:00.000Z'],
    ['a day', '2026-12-02T12:00:00.000Z'],
  ])
})

test('each morning it is told what was missed of all that comes once a day or less often, and in a chat what comes once', async () => {
  // Two nights later, clocks are put forward.
  vi.setSystemTime('2027-03-26T12:00:00Z')
  let page = await host.openPage()
  const cron = (expr: string) => ({ kind: 'cron' as const, expr, tz: 'Europe/Berlin' })
  const schedules: [string, NewCronJob['schedule'], deleteAfterRun?: boolean][] = [
    ['each day', cron('0 8 * * *')],
    ['on weekdays', cron('30 8 * * 1-5')],
    ['in 24 hours', { kind: 'every', every: DAY }],
    ['twice on weekdays', cron('0 8,17 * * 1-5')],
    ['each hour', cron('0 * * * *')],
    ['in 12 hours', { kind: 'every', every: DAY / 2 }],
    ['once', { kind: 'at', at: Date.parse('2027-03-28T05:00:00Z') }],
    ['the next time', cron('0 8,17 29 3 *'), true],
  ]
  for (const madeBy of ['owner', 'chat'] as const)
    for (const [name, schedule, deleteAfterRun = false] of schedules)
      await page.add({ name: `${madeBy}: ${name}`, schedule, madeBy, deleteAfterRun })
  // These days are a Saturday, a Sunday and a Monday. Nobody closes a notice, and only the last time of each job is told.
  const missed: string[][] = []
  for (const day of ['27', '28', '29']) {
    page.close()
    await host.stop()
    vi.setSystemTime(`2027-03-${day}T12:30:00Z`)
    host = await startHost()
    page = await host.openPage()
    missed.push(page.results.map(({ job }) => job.name).sort())
  }
  expect(missed).toEqual([
    ['owner: each day', 'owner: in 24 hours'],
    ['chat: once', 'owner: each day', 'owner: in 24 hours', 'owner: once'],
    [
      ...['chat: once', 'chat: the next time', 'owner: each day', 'owner: in 24 hours'],
      ...['owner: on weekdays', 'owner: once', 'owner: the next time'],
    ],
  ])
})

test('a job that fires before the page listens waits for it, and one that ran in an earlier page is free again', async () => {
  const first = await host.openPage()
  const cut = await first.add({ name: 'cut off', schedule: { kind: 'every', every: HOUR } })
  const once = await first.add({ name: 'once', schedule: { kind: 'at', at: Date.now() + HOUR } })
  const late = await first.add({ name: 'late', schedule: { kind: 'at', at: Date.now() + HOUR + MINUTE } })
  vi.advanceTimersByTime(HOUR)
  for (const id of [cut, once]) await first.begin(id, `run-${id}`)
  await first.invoke('CronScheduler.keepOutput', { runId: `run-${once}`, output: 'Half of it' })
  first.close()
  await vi.waitFor(() => expect(host.hasPage()).toBe(false))
  vi.advanceTimersByTime(MINUTE)
  expect(fired.map(([name]) => name)).toEqual(['cut off', 'once'])

  const second = await host.openPage()
  expect(second.results).toMatchObject([{ job: { jobId: once }, output: 'Half of it' }])
  await second.list()
  expect(fired.slice(2).map(([name]) => name)).toEqual(['late'])
  expect(await second.invoke('CronScheduler.listRuns', { jobId: cut })).toMatchObject([{ status: 'aborted' }])
  const jobs = Object.fromEntries((await second.list()).map((job) => [job.id, job]))
  expect(jobs[cut]).toMatchObject({ executing: false, enabled: true, scheduled: true })
  // A one-time job that was cut off is not tried again by itself, nor deleted.
  expect(jobs[once]).toMatchObject({ executing: false, enabled: false, deleteAfterRun: false })
  expect(jobs[late]).toMatchObject({ executing: true })
})

test('a one-time job goes with its success, stays with its failure, and lives on when its run gives it a new time', async () => {
  const page = await host.openPage()
  const removed: string[] = []
  page.on('CronScheduler.jobRemoved', ({ jobId }) => removed.push(jobId))
  const at = () => ({ kind: 'at' as const, at: Date.now() + MINUTE })
  const [good, bad, again] = [
    await page.add({ schedule: at() }),
    await page.add({ schedule: at() }),
    await page.add({ schedule: at() }),
  ]
  vi.advanceTimersByTime(MINUTE)
  const patch = { schedule: { kind: 'at' as const, at: Date.now() + 10 * MINUTE } }
  await page.invoke('CronScheduler.updateJob', { jobId: again, patch })
  await page.invoke('CronScheduler.updateJob', { jobId: good, patch: { name: 'Renamed' } })
  await page.end(good)
  await page.end(bad, 'error')
  await page.end(again)
  expect(await page.list()).toMatchObject([
    { id: again, enabled: true, scheduled: true },
    { id: bad, enabled: false, deleteAfterRun: false, lastStatus: 'error' },
  ])
  expect(removed).toEqual([good])
  expect(await page.invoke('CronScheduler.listRuns', { jobId: bad })).toMatchObject([{ status: 'error' }])
  vi.advanceTimersByTime(10 * MINUTE)
  await page.end(again)
  expect((await page.list()).map(({ id }) => id)).toEqual([bad])
  // A new time switches the job on again, which its failure had switched off.
  await page.invoke('CronScheduler.updateJob', { jobId: bad, patch: { schedule: at() } })
  expect(await page.list()).toMatchObject([{ id: bad, enabled: true, scheduled: true }])
})

test('a one-time job stays with the result that a notice has told, whatever comes between', async () => {
  let page = await host.openPage()
  const jobId = await page.add({ schedule: { kind: 'at', at: Date.now() + MINUTE } })
  vi.advanceTimersByTime(MINUTE)
  const run = { jobId, runId: 'run', startedAt: Date.now(), toolCallCount: 0, outputSummary: 'end' }
  const told = { status: 'success' as const, output: 'The whole, to its end', result: 'waiting' as const }
  // A page whose connection broke before the host answered reports the end of the run a second time.
  for (const end of [run, run]) await page.invoke('CronScheduler.markFinished', { ...end, ...told })
  for (const result of ['waiting', 'unread'] as const) {
    page.close()
    await host.stop()
    vi.setSystemTime(Date.now() + DAY)
    host = await startHost()
    page = await host.openPage()
    expect(page.results).toMatchObject([{ job: { jobId }, run: { id: 'run' }, output: told.output, result }])
    // Closing the job's notice does not affect a result that is still on its way to its conversation or chat.
    if (result === 'waiting') await page.invoke('CronScheduler.noteResult', { jobId, what: 'closed' })
    await page.invoke('CronScheduler.noteResult', { jobId, runId: 'run', what: 'shown' })
  }
  expect(await page.list()).toMatchObject([{ id: jobId, enabled: false }])
  expect(await page.invoke('CronScheduler.readOutput', { runId: 'run' })).toMatchObject({
    output: told.output,
  })
  await page.invoke('CronScheduler.noteResult', { jobId, what: 'closed' })
  expect(await page.list()).toMatchObject([{ id: jobId, enabled: false }])
  expect(await page.invoke('CronScheduler.readOutput', { runId: 'run' })).toMatchObject({
    output: told.output,
  })
})

test('of one-time jobs that are over, the latest stay, and none whose result has arrived', async () => {
  const page = await host.openPage()
  const tell = async (name: string, what: 'arrived' | 'closed' = 'closed') => {
    const jobId = await page.add({ name, schedule: { kind: 'at', at: Date.now() + MINUTE } })
    vi.advanceTimersByTime(MINUTE)
    const run = { jobId, runId: name, startedAt: Date.now(), status: 'success' as const }
    await page.invoke('CronScheduler.markFinished', { ...run, result: 'unread' })
    return () => page.invoke('CronScheduler.noteResult', { jobId, runId: name, what })
  }
  // Nobody has closed the notice of this job yet.
  await tell('unread')
  const paused = await page.add({ name: 'paused', schedule: { kind: 'at', at: Date.now() + DAY } })
  await page.invoke('CronScheduler.setJobEnabled', { jobId: paused, enabled: false })
  for (let number = 1; number <= 52; number++) await (await tell(`${number}`))()
  await (await tell('in its chat', 'arrived'))()
  const names = (await page.list()).map(({ name }) => name)
  expect(names.slice(0, 2)).toEqual(['52', '51'])
  expect(names.slice(-3)).toEqual(['3', 'paused', 'unread'])
})

test('of several results that wait, only the one that has arrived is not brought again', async () => {
  const page = await host.openPage()
  const jobId = await page.add({ schedule: { kind: 'every', every: MINUTE } })
  for (const runId of ['first', 'second'])
    await page.invoke('CronScheduler.markFinished', { jobId, runId, status: 'success', result: 'waiting' })
  await page.invoke('CronScheduler.noteResult', { jobId, runId: 'first', what: 'arrived' })
  page.close()
  const { results } = await host.openPage()
  expect(results).toMatchObject([{ run: { id: 'second' } }])
})

test('a one-time job that was begun by hand, and is at work when its time comes, has had its run', async () => {
  const page = await host.openPage()
  const jobId = await page.add({ schedule: { kind: 'at', at: Date.now() + MINUTE } })
  await page.invoke('CronScheduler.runJobNow', { jobId })
  vi.advanceTimersByTime(MINUTE)
  await page.end(jobId)
  expect(fired).toHaveLength(1)
  expect(await page.list()).toEqual([])
})

test('a deleted job comes back with all it had', async () => {
  const page = await host.openPage()
  const jobId = await page.add({ schedule: { kind: 'cron', expr: '0 8 * * *', ...BERLIN }, model: 'm' })
  await page.pass(2 * DAY)
  await page.end(jobId, 'error')
  const before = [await page.list(), await page.invoke('CronScheduler.listRuns', { jobId })]
  const answer = await page.invoke('CronScheduler.removeJob', { jobId })
  expect(await page.list()).toEqual([])
  if (answer.error !== undefined) throw new Error(answer.error)
  await page.invoke('CronScheduler.restoreJob', answer.deleted)
  expect([await page.list(), await page.invoke('CronScheduler.listRuns', { jobId })]).toEqual(before)
  const { length } = fired
  await page.pass(DAY)
  expect(fired).toHaveLength(length + 1)
})

test('a job whose record is broken is listed among the others, to be mended or deleted', async () => {
  const page = await host.openPage()
  const jobId = await page.add({ schedule: { kind: 'every', every: HOUR } })
  insertJob({ ...(findJob(jobId) as StoredJob), id: 'broken', kind: 'later' as 'at', at: 1e17 })
  expect(await page.list()).toMatchObject([{ id: 'broken', schedule: { kind: 'at' } }, { id: jobId }])
})

test('a job belongs to its conversation again when the deletion of that is taken back', async () => {
  const page = await host.openPage()
  const session = { id: 'work', title: 'Work', mode: 'tavrin', createdAt: 1, updatedAt: 1 }
  await page.invoke('DbService.createSession', session)
  const jobId = await page.add({ schedule: { kind: 'every', every: HOUR }, sessionId: 'work' })
  await page.invoke('DbService.deleteSession', 'work')
  expect(await page.invoke('CronScheduler.listJobs', { sessionId: 'work' })).toEqual([])
  await page.invoke('DbService.createSession', session)
  expect(await page.invoke('CronScheduler.listJobs', { sessionId: 'work' })).toMatchObject([{ id: jobId }])
})

test('a job that runs all year keeps its latest runs, and no other job loses any', async () => {
  const page = await host.openPage()
  const add = () => page.add({ schedule: { kind: 'every', every: HOUR } })
  const [busy, quiet] = [await add(), await add()]
  await page.end(quiet)
  for (let count = 0; count < 203; count++) {
    const run = { jobId: busy, runId: `run-${count}`, startedAt: count }
    await page.invoke('CronScheduler.markFinished', run)
  }
  expect(listRuns(-1, quiet)).toHaveLength(1)
  const latest = Array.from({ length: 200 }, (_, index) => 202 - index)
  expect(listRuns(-1, busy).map(({ startedAt }) => startedAt)).toEqual(latest)
  // A clock that was ahead is right again.
  await page.invoke('CronScheduler.markFinished', { jobId: busy, runId: 'right', startedAt: -1 })
  expect(listRuns(-1, busy).map(({ startedAt }) => startedAt)).toEqual([...latest.slice(0, -1), -1])
  // A job that was deleted and taken back keeps the order of its runs.
  const answer = await page.invoke('CronScheduler.removeJob', { jobId: busy })
  if (answer.error !== undefined) throw new Error(answer.error)
  await page.invoke('CronScheduler.restoreJob', answer.deleted)
  await page.invoke('CronScheduler.markFinished', { jobId: busy, runId: 'next', startedAt: 203 })
  expect(listRuns(-1, busy).map(({ startedAt }) => startedAt)).toEqual([203, ...latest.slice(0, -2), -1])
})

test('by hand, no more than two run at once beside those of chats, and what comes due runs all the same', async () => {
  const page = await host.openPage()
  const add = (madeBy: 'owner' | 'chat') => page.add({ schedule: { kind: 'every', every: HOUR }, madeBy })
  for (let count = 0; count < 3; count++)
    await page.invoke('CronScheduler.runJobNow', { jobId: await add('chat') })
  const ids = [await add('owner'), await add('owner'), await add('owner')]
  const start = async (index: number) =>
    (await page.invoke('CronScheduler.runJobNow', { jobId: ids[index] as string })).error === undefined
  expect([await start(0), await start(0), await start(1), await start(2)]).toEqual([true, false, true, false])
  vi.advanceTimersByTime(HOUR)
  expect((await page.list()).map(({ fireCount }) => fireCount)).toEqual([1, 1, 1, 1, 1, 1])
})

test.each<[schedule: object, error: string | undefined]>([
  [{}, 'schedule.kind is required (at | every | cron)'],
  [{ kind: 'at' }, 'schedule.at must be a valid timestamp (ms) or ISO 8601 string'],
  [
    { kind: 'at', at: '2026-12-01T11:59:29Z' },
    'schedule.at is in the past (2026-12-01T11:59:29.000Z). Use a future timestamp.',
  ],
  [{ kind: 'at', at: '2026-12-01T11:59:50Z' }, undefined],
  [{ kind: 'every', every: 999 }, 'schedule.every must be >= 1000 ms'],
  [{ kind: 'every', every: '30m' }, 'schedule.every must be >= 1000 ms'],
  [{ kind: 'cron' }, 'schedule.expr is required for kind=cron'],
  [{ kind: 'cron', expr: '0 8 * *' }, 'schedule.expr must have 5 or 6 fields'],
  [
    { kind: 'cron', expr: '0 99 * * *' },
    'Failed to schedule job (kind=cron): CronPattern: Invalid value for hour: 99',
  ],
  [{ kind: 'cron', expr: '0 0 31 2 *' }, 'Failed to schedule job (kind=cron): It would never be due.'],
  [
    { kind: 'cron', expr: '0 8 * * *', tz: 'Mars/Base' },
    'Failed to schedule job (kind=cron): "Mars/Base" is no time zone. Use an IANA name such as Asia/Shanghai.',
  ],
  [
    { kind: 'cron', expr: '0 9 * * *', tz: 'CST' },
    '"CST" can be several time zones. In its place, give an IANA name as "tz", such as Asia/Shanghai or America/Chicago.',
  ],
  [{ kind: 'cron', expr: '0 0 8 * * MON-FRI' }, undefined],
  [{ kind: 'never' }, 'Unknown schedule.kind: "never"'],
])('the schedule %j', async (schedule, error) => {
  const page = await host.openPage()
  const job = { ...TASK, schedule: schedule as CronSchedule }
  const answer = await page.invoke('CronScheduler.addJob', job)
  expect(answer.error).toBe(error)
  expect(await page.list()).toHaveLength(error ? 0 : 1)
  // A change that is refused leaves the job as it was.
  const jobId = await page.add({ schedule: { kind: 'every', every: HOUR } })
  const [before] = await page.list()
  const changed = await page.invoke('CronScheduler.updateJob', { jobId, patch: { schedule: job.schedule } })
  expect(changed.error).toBe(error)
  if (error) expect(await page.list()).toEqual([before])
})

test('the calendar marks the days on which a job fires', async () => {
  const page = await host.openPage()
  const names: Record<string, string> = {}
  for (const [name, schedule] of Object.entries<CronSchedule>({
    weekdays: { kind: 'cron', expr: '0 9 * * MON-FRI' },
    'every other day': { kind: 'every', every: 2 * DAY },
    always: { kind: 'cron', expr: '* * * * *' },
    elsewhere: { kind: 'cron', expr: '0 20 * * 6', tz: 'America/New_York' },
    once: { kind: 'at', at: Date.parse('2026-12-05T10:00:00Z') },
  })) {
    names[await page.add({ name, schedule })] = name
  }
  const days = Array.from({ length: 9 }, (_, index) => Date.parse('2026-11-30') + index * DAY)
  const answer = await page.invoke('CronScheduler.listDueDays', { days })
  const dates = Object.entries(answer.error === undefined ? answer.due : {}).map(([id, due]) => [
    names[id],
    due.map((day) => new Date(day).getUTCDate()),
  ])
  expect(Object.fromEntries(dates)).toEqual({
    weekdays: [2, 3, 4, 7],
    'every other day': [3, 5, 7],
    always: [1, 2, 3, 4, 5, 6, 7],
    elsewhere: [6],
    once: [5],
  })
})
