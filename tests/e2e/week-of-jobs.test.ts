/** A week in which jobs of all kinds work while the application is used, closed, reloaded and killed. */
import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CronJob } from '#shared/services/jobs.ts'
import type { ReceivedRequest, Step } from '../peers/model-server/script.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { connect } from '../support/application.ts'
import { openWindow, sendMessage } from '../support/browser.ts'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** A Monday. */
const START = Date.UTC(2027, 2, 22, 6)
const realStart = Date.now()
/** Hours after the start. */
let passed = 0

let window: AgentWindow
let clock: string
beforeAll(async () => {
  clock = join(import.meta.dirname, '../../build', `clock-${process.pid}`)
  await writeFile(clock, String(START - realStart))
  const preload = pathToFileURL(join(import.meta.dirname, '../support/set-clock.ts'))
  const env = { CLOCK: clock, NODE_OPTIONS: `--import=${preload}`, TZ: 'UTC' }
  window = await openAgentWindow({}, undefined, { env })
})
afterAll(() => window.close())

/**
 * Sets the clock to an hour after the start, and then 20 seconds on: the host takes the jump for a sleep of the machine, and
 * gives the network a moment before it runs what was due.
 */
async function moveTo(hour: number) {
  passed = hour
  await writeFile(clock, String(START + hour * HOUR - realStart))
  await new Promise((resolve) => setTimeout(resolve, 200))
  await writeFile(clock, String(START + hour * HOUR + 20_000 - realStart))
}

const task = (name: string, fields: object): CronJob =>
  ({
    id: `cron-${name}`,
    name,
    prompt: `Chore ${name}`,
    madeBy: 'owner',
    enabled: true,
    deleteAfterRun: false,
    fireCount: 0,
    createdAt: START,
    updatedAt: START,
    ...fields,
  }) as CronJob
const at = (hour: number) => ({ schedule: { kind: 'at', at: START + hour * HOUR }, deleteAfterRun: true })
const daily = { schedule: { kind: 'cron', expr: '0 8 * * *' } }
const toWork = { deliveryMode: 'session', deliveryTarget: 'work' }

const JOBS = [
  task('mail', { ...daily, ...toWork }),
  task('backup', { schedule: { kind: 'every', every: 2 * DAY } }),
  task('quiet', { schedule: { kind: 'cron', expr: '0 18 * * 5', tz: 'Asia/Tokyo' }, deliveryMode: 'none' }),
  task('night', at(21)),
  task('refused', at(22)),
  task('busy', { ...at(52), ...toWork }),
  task('away', at(78)),
  task('killed', at(100)),
  task('reloaded', at(124)),
  task('late', at(150)),
]

test('every text that a job has written can be opened, whatever came in between', async () => {
  const { browser, model } = window
  const written: string[] = []
  /** Texts of the job `busy`, which is deleted once its only result has reached its conversation. */
  const seen: string[] = []
  const answer = ({ body }: ReceivedRequest): Step[] => {
    const name = JSON.stringify(body).match(/Chore (\w+)/)?.[1]
    if (name === 'refused')
      return [{ status: 401, body: { error: { message: 'Incorrect API key provided' } } }]
    const isCutOff = name === 'killed' || name === 'reloaded'
    const hasBegun = JSON.stringify(body).includes(`The ${name} of hour`)
    if (!name || (isCutOff && hasBegun)) return [{ text: 'Half of it' }, { wait: 'forever' }]
    written.push(`The ${name} of hour ${passed} is done.`)
    const text = { text: written.at(-1) ?? '' }
    return isCutOff ? [text, { tool: 'Glob', input: { pattern: '*' } }] : [text]
  }
  model.setScript(answer)
  const open = async () => {
    window.page = await openWindow(browser, window.app.address)
  }
  const restart = async () => {
    await window.page.close()
    window.app = await window.app.restart()
  }
  /**
   * Waits until the host has stored all that the model has said, and all runs are over but for those of the two jobs that
   * are to be cut off.
   */
  const whenStored = async () => {
    const disk = new DatabaseSync(join(window.app.dataDir, 'data.db'), { readOnly: true, timeout: 5000 })
    const over = "status <> 'running' OR job_id IN ('cron-killed', 'cron-reloaded')"
    const runs = () =>
      JSON.stringify(disk.prepare(`SELECT output_summary FROM cron_runs WHERE ${over}`).all())
    const isMissing = (text: string) => !runs().includes(text) && !seen.includes(text)
    await expect.poll(() => written.filter(isMissing)).toEqual([])
    disk.close()
  }
  const crash = async () => {
    await whenStored()
    window.app.process.kill('SIGKILL')
    await once(window.app.process, 'exit')
    await restart()
    await open()
  }
  const notice = (text: string) => window.page.getByRole('listitem').filter({ hasText: text })
  /** Sets the clock to an hour by which these jobs are due, and waits for what they have to say. */
  const workUntil = async (hour: number, ...names: string[]) => {
    await moveTo(hour)
    const texts = names.map((name) => `The ${name} of hour ${hour} is done.`)
    await expect.poll(() => written).toEqual(expect.arrayContaining(texts))
  }

  await window.page.close()
  const { invoke, close } = connect(window.app.address)
  for (const job of JOBS) await invoke('CronScheduler.restoreJob', { job, runs: [] })
  close()
  await open()

  await workUntil(2.1, 'mail')
  await notice('The mail of hour 2.1').waitFor()
  await workUntil(21.1, 'night')
  await notice('The night of').waitFor()
  await moveTo(22.1)
  await notice('refused').waitFor()
  await workUntil(26.1, 'mail')

  // The conversation that is to get the result is at work until the host dies.
  await window.page.getByRole('button', { name: 'Work', exact: true }).click()
  await sendMessage(window.page, 'Stay at work')
  await window.page.getByText('Half of it').waitFor()
  await workUntil(52.1, 'busy', 'mail', 'backup')
  await crash()
  await window.page.getByRole('button', { name: 'Work', exact: true }).click()
  await window.page.getByText('The busy of').first().waitFor()
  seen.push(...written.filter((text) => text.includes('busy')))

  await restart()
  await moveTo(80)
  await restart()
  await open()
  await notice('Chore away').waitFor()

  await workUntil(100.1, 'mail', 'backup', 'quiet', 'killed')
  await crash()
  await notice('The killed of').waitFor()
  await workUntil(124.1, 'mail', 'reloaded')
  await whenStored()
  await window.page.reload()
  await notice('The reloaded of').waitFor()
  await workUntil(150.1, 'mail', 'backup', 'late')
  await notice('The late of').waitFor()

  await window.page.getByRole('button', { name: 'Work', exact: true }).click()
  await window.page.getByRole('tab', { name: 'Cron' }).click()
  const panel = window.page.getByRole('complementary', { name: 'Work of the agent' })
  await panel.getByText('Runs', { exact: true }).click()
  for (const text of written.filter((text) => !seen.includes(text))) {
    // The closed card of a run that was cut off does not show its text, so that the job's name has to find it.
    const cutOff = /killed|reloaded/.exec(text)?.[0]
    const told = cutOff ? { has: window.page.getByText(cutOff, { exact: true }) } : { hasText: text }
    const run = panel.getByRole('article').filter(told)
    // Pressed by key, since notices that nobody has read yet may lie on the card.
    await run.getByRole('button').first().press('Enter')
    await run.getByRole('button', { name: 'Whole text' }).press('Enter')
    await window.page.getByRole('dialog').getByText(text).waitFor()
    await window.page.keyboard.press('Escape')
  }
  for (const once of ['night', 'refused', 'away', 'killed', 'reloaded', 'late'])
    await notice(once).first().waitFor()
})
