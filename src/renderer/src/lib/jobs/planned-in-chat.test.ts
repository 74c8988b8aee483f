/** What a visitor has planned goes on through a day, at the expense of the bot's owner. */
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { DeletedJob } from '#shared/services/jobs.ts'
import type { ChatPlatform } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import type { Step } from '#tests/peers/model-server/script.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

const ROOT = join(import.meta.dirname, '../../../../..')
/**
 * The process number keeps test processes that run side by side from moving each other's clock.
 */
const CLOCK = join(ROOT, 'build', `clock-${process.pid}`)
const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** How far the clock is ahead, so that the tests begin with a full hour. */
const START = HOUR - (Date.now() % HOUR)

let telegram: ChatPlatform
let page: BotPage
beforeAll(async () => {
  // The file has to hold an offset before the application starts with it. Begun at 10:40, the
  // tests write 20 minutes in milliseconds, and the clock stands at 11:00.
  await writeFile(CLOCK, String(START))
  const preload = pathToFileURL(join(ROOT, 'tests/support/set-clock.ts'))
  const { env, ...platform } = await startTelegram()
  telegram = { ...platform, env: { ...env, CLOCK, NODE_OPTIONS: `--import=${preload}` } }
  page = await openBotPage(telegram)
})
afterAll(async () => {
  // The application closes first, since its clock depends on the file.
  await page.close()
  await rm(CLOCK)
})

/**
 * Puts the clock forward, as after a sleep of the machine. The second step is the time that the network gets to come back.
 */
async function moveTo(minutes: number) {
  // For minute 30, the offset is first START plus 30 minutes, then 20 seconds more. The pause lets
  // each value be noticed before the next one replaces it.
  for (const later of [0, 20_000]) {
    await writeFile(CLOCK, String(START + minutes * MINUTE + later))
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
}

const listJobs = async () => {
  const jobs = await page.parts.ipcClient.invoke('CronScheduler.listJobs')
  // Throwing lets a poll with page.soon try again, and leaves callers with a plain list.
  if (jobs.error !== undefined) throw new Error(jobs.error)
  return jobs
}

test('each hour it is told in the chat what came of it, or only now and then, and for a chat that is gone it ends', async () => {
  const asked: Record<string, number> = { Look: 0, Call: 0, Watch: 0, Guard: 0 }
  page.model.setScript(({ body }): Step[] => {
    // A job is recognised by its prompt within the request. The number in the answer counts that
    // job's requests, so "Look 3" in the chat shows which run it came from.
    const name = Object.keys(asked).find((name) => JSON.stringify(body).includes(`${name} again`)) ?? ''
    return [{ text: `${name} ${++(asked[name] as number)}` }]
  })
  const { invoke } = page.parts.ipcClient
  for (const [name, pluginChatId, deliveryMode] of [
    ['Look', '42', 'desktop'],
    ['Call', 'gone', 'desktop'],
    ['Watch', '42', 'none'],
    ['Guard', 'gone', 'none'],
  ] as const) {
    const maker = { pluginId: page.botIds[0] ?? '', pluginChatId, madeBy: 'chat' as const }
    const schedule = { kind: 'every' as const, every: MINUTE }
    const job = { name, prompt: `${name} again`, schedule, deliveryMode, ...maker }
    const { jobId } = (await invoke('CronScheduler.addJob', job)) as { jobId: string }
    // The job has run 21 times by now, as when most of a day has passed.
    const { deleted } = (await invoke('CronScheduler.removeJob', { jobId })) as { deleted: DeletedJob }
    await invoke('CronScheduler.restoreJob', { ...deleted, job: { ...deleted.job, fireCount: 21 } })
  }
  const database = new DatabaseSync(join(page.app.dataDir, 'data.db'), { readOnly: true })
  onTestFinished(() => database.close())
  // The statement is run anew at each poll, so it sees what the application has written since. A
  // run counts here for as long as its result is not settled.
  const countWaiting = database.prepare('SELECT COUNT(*) AS count FROM cron_runs WHERE result IS NOT NULL')
  // Fifteen moves, from minute 10 to minute 290, touch five hours with three moves in each. The
  // jobs ask for every minute, yet five requests are the most that one of them makes: one an hour.
  for (let minutes = 10; minutes < 5 * 60; minutes += 20) {
    await moveTo(minutes)
    // The runs have to end first: a count of 0 says nothing about a run that is still at work.
    await page.soon(async () => expect((await listJobs()).some(({ executing }) => executing)).toBe(false))
    // Each chat has taken or refused its result before the next hour begins.
    await page.soon(() => expect(countWaiting.get()).toEqual({ count: 0 }))
  }
  const told = ['Look 1', 'Look 2', 'Look 3', 'Look 4', 'Look 5', 'Watch 3']
  await page.soon(() => expect(telegram.sent).toHaveLength(told.length))
  // Only the last line is compared, since the job's name stands above the answer. Both sides are
  // sorted because the jobs of one hour may arrive in either order.
  expect(telegram.sent.map(({ chatId, text }) => [chatId, text.split('\n').at(-1)]).sort()).toEqual(
    told.map((text) => ['42', text]),
  )
  // Counted on from 21, the third run of Watch is its 24th, and the only one that its chat hears
  // of. Call ends after three runs, Guard only after five.
  expect(asked).toEqual({ Look: 5, Call: 3, Watch: 5, Guard: 5 })
  await page.soon(async () =>
    expect(Object.fromEntries((await listJobs()).map(({ name, enabled }) => [name, enabled]))).toEqual({
      ...{ Look: true, Call: false, Watch: true, Guard: false },
    }),
  )
})

test('a run that reads more than anybody needs for it is ended', async () => {
  let asked = 0
  // Each answer asks for another tool call, so the agent would never finish by itself. Two rounds
  // come to 600,000 input tokens.
  page.model.setScript((): Step[] => {
    asked++
    return [{ usage: { input: 300_000, output: 1 } }, { tool: 'LS', input: {} }]
  })
  // The messages of the test before are still in the list, so a chat of its own tells this result
  // from theirs.
  const maker = { pluginId: page.botIds[0] ?? '', pluginChatId: '43', madeBy: 'chat' as const }
  const job = {
    name: 'Read',
    prompt: 'Read all',
    schedule: { kind: 'every' as const, every: 24 * HOUR },
    ...maker,
  }
  const { jobId } = (await page.parts.ipcClient.invoke('CronScheduler.addJob', job)) as { jobId: string }
  await page.parts.ipcClient.invoke('CronScheduler.runJobNow', { jobId })
  const last = () => telegram.sent.at(-1)
  await page.soon(() => expect(last()?.chatId).toBe('43'))
  expect([asked, last()?.text]).toEqual([2, expect.stringContaining('Stopped after 2 rounds')])
})
