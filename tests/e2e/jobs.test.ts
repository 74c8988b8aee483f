import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CronJob } from '#shared/services/jobs.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { connect } from '../support/application.ts'
import { composerOf, openWindow, sendMessage } from '../support/browser.ts'

let window: AgentWindow
beforeAll(async () => {
  window = await openAgentWindow()
})
afterAll(() => window.close())

const panel = () => window.page.getByRole('complementary', { name: 'Work of the agent' })
const card = (name: string) => panel().getByRole('article', { name })
const press = async (name: string, button: string) => {
  await card(name).hover()
  await card(name).getByRole('button', { name: button }).first().click()
}

test('a job that was asked for in words appears in the panel, can be tried, stopped, deleted and brought back', async () => {
  const { page, model, send } = window
  const schedule = { kind: 'cron', expr: '0 8 * * 1-5' }
  const job = { name: 'Urgent mail', prompt: 'Look through the mail folder', schedule }
  const another = { ...job, name: 'Unwanted' }
  model.setScript([
    [
      { tool: 'CronAdd', input: job },
      { tool: 'CronAdd', input: another },
    ],
    [{ text: 'Every weekday at eight.' }],
  ])
  await send('Every weekday at eight, look through the mail folder and tell me what is urgent')
  const question = page.getByRole('alertdialog')
  await question.getByText('Monday to Friday at 8:00 AM').waitFor()
  await question.getByText('may run commands and change files without asking you').waitFor()
  await question.getByRole('button', { name: 'Allow' }).click()
  // A job runs without anybody's approval, so each new job needs a yes of its own.
  await question.getByText('Unwanted').waitFor()
  await question.getByRole('button', { name: 'Deny' }).click()
  await card('Urgent mail').getByText('0 8 * * 1-5').waitFor()
  await card('Urgent mail').getByText('Monday to Friday at 8:00 AM').waitFor()
  await page.getByText('Every weekday at eight.', { exact: true }).waitFor()

  // A panel that cannot be drawn leaves the conversation and the other panels alone.
  const mend = await page.evaluateHandle(() => {
    const { format } = Intl.ListFormat.prototype
    Intl.ListFormat.prototype.format = () => {
      throw new Error('The list is broken')
    }
    return () => Object.assign(Intl.ListFormat.prototype, { format })
  })
  await page.getByRole('tab', { name: 'Files' }).click()
  await card('Urgent mail').waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: 'Cron' }).click()
  await panel().getByText('The list is broken').first().waitFor()
  await page.getByText('Every weekday at eight.', { exact: true }).waitFor()
  await mend.evaluate((run) => void run())
  await panel().getByRole('button', { name: 'Try Again' }).click()

  model.setScript([
    [
      {
        tool: 'Notify',
        input: { title: '2 urgent letters', body: `From the **harbor**${'\n- and one more'.repeat(7)}` },
      },
    ],
    [{ text: 'Two.' }],
  ])
  await press('Urgent mail', 'Run now')
  const notice = page.getByRole('listitem').filter({ hasText: '2 urgent letters' })
  await notice.locator('strong', { hasText: 'harbor' }).waitFor()
  // The notice stays open, so it must not cover the field for the next message.
  await page.keyboard.press('Control+Shift+b')
  const gap = async () => {
    const [card, field] = await Promise.all([notice.boundingBox(), composerOf(page).boundingBox()])
    return card && field && field.y - (card.y + card.height)
  }
  await expect.poll(gap).toBeGreaterThan(0)
  await page.keyboard.press('Control+Shift+b')
  // The notice must not cover the Start button of the home page either, nor a dialog.
  await page.keyboard.press('Control+n')
  const room = async () => {
    const start = page.getByRole('button', { name: 'Start', exact: true })
    const [card, button] = await Promise.all([notice.boundingBox(), start.boundingBox()])
    return card && button && card.y - (button.y + button.height)
  }
  await expect.poll(room).toBeGreaterThan(0)
  await page.keyboard.press('Control+/')
  await page.getByRole('dialog').waitFor()
  const isOnTop = (card: Element) => {
    const { right, bottom } = card.getBoundingClientRect()
    return card.contains(document.elementFromPoint(right - 8, bottom - 8))
  }
  expect(await notice.evaluate(isOnTop)).toBe(false)
  await page.keyboard.press('Escape')
  await page.getByRole('navigation').getByRole('button', { name: 'Work', exact: true }).click()
  await card('Urgent mail').getByText('ran 1 time').waitFor()

  model.setScript([{ wait: 'forever' }])
  const asked = model.requests.length
  await press('Urgent mail', 'Run now')
  const request = (await model.received(asked + 1)).at(-1)
  await press('Urgent mail', 'Stop the agent')
  await request?.hungUp
  await press('Urgent mail', 'Runs and log')
  await card('Urgent mail').getByText('Stopped').first().waitFor()
  // The notice of the earlier run is still there, though other notices would have disappeared by now.
  expect(await notice.count()).toBe(1)

  await press('Urgent mail', 'Delete job')
  await panel().getByText('No scheduled jobs yet').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await card('Urgent mail').getByText('ran 2 times').waitFor()
  await panel().getByText('Runs', { exact: true }).click()
  await panel().getByText('1 succeeded').waitFor()
  await panel().getByText('Calendar', { exact: true }).click()
  // The calendar marks the weekdays on which the job is due.
  await expect.poll(() => panel().locator('.month i').count()).toBeGreaterThan(0)

  // The notice comes back after a reload, since nobody has closed it yet.
  await page.reload()
  await notice.locator('strong', { hasText: 'harbor' }).waitFor()
})

test('what was due while the application was closed can be made up for with a click', async () => {
  const { app, browser, model, page } = window
  const day = 86_400_000
  const [made, due] = [Date.now() - 1.5 * day, Date.now() - 0.5 * day]
  const task = { name: 'Daily', prompt: 'Report', madeBy: 'owner' as const }
  const job: Partial<CronJob> = { id: 'cron-missed', ...task, enabled: true }
  await page.close()
  const { invoke, close } = connect(app.address)
  await invoke('CronScheduler.restoreJob', {
    job: {
      ...(job as CronJob),
      ...{ schedule: { kind: 'every', every: day }, createdAt: made, updatedAt: made, fireCount: 0 },
    },
    runs: [],
  })
  const once = { id: 'cron-once', name: 'Remind me', prompt: 'Call the harbor', deleteAfterRun: true }
  await invoke('CronScheduler.restoreJob', {
    job: {
      ...(job as CronJob),
      ...once,
      schedule: { kind: 'at', at: due },
      createdAt: made,
      updatedAt: made,
    },
    runs: [],
  })
  close()
  const again = await app.restart()
  Object.assign(window, { app: again, page: await openWindow(browser, again.address) })
  await window.page.getByRole('tab', { name: 'Cron' }).click()
  const clock = new Date(due).toLocaleTimeString('en', { hour: 'numeric', minute: '2-digit' })
  await card('Daily')
    .getByText(new RegExp(`Missed (today|yesterday) at ${clock}`))
    .waitFor()
  // The notice stays until somebody has read that the job was missed.
  const notice = window.page.getByRole('listitem').filter({ hasText: 'Call the harbor' })
  await notice.waitFor()
  await card('Remind me').waitFor()
  await notice.getByRole('button', { name: 'Close' }).click()
  await notice.waitFor({ state: 'detached' })
  // An agent removes a job without a question.
  model.setScript([[{ tool: 'CronRemove', input: { jobId: 'cron-once' } }], [{ text: 'Gone.' }]])
  await sendMessage(window.page, 'Remove what is not needed')
  await window.page.getByText('remove: Remind me').waitFor()
  await card('Remind me').waitFor({ state: 'detached' })
  const removed = window.page.getByRole('listitem').filter({ hasText: 'Job deleted' })
  await removed.getByRole('button', { name: 'Undo' }).click()
  await card('Remind me').waitFor()
  // Pressed by key, since the other notices lie on the card.
  await card('Remind me').getByRole('button', { name: 'Delete job' }).press('Enter')
  await card('Remind me').waitFor({ state: 'detached' })
  model.setScript([{ status: 401, body: {} }])
  const notices = window.page.getByRole('listitem')
  await notices.filter({ hasText: 'It was due' }).getByRole('button', { name: 'Run now' }).click()
  await card('Daily').getByText('last just now: Failed').waitFor()
  model.setScript([{ text: 'All is well.' }])
  await notices.filter({ hasText: 'refused' }).getByRole('button', { name: 'Run now' }).click()
  await window.page.getByRole('listitem').getByText('All is well.').waitFor()
  expect(await card('Daily').getByText('Missed').count()).toBe(0)
  await card('Daily').getByText('last just now: Succeeded').waitFor()
})

test('what a job has done can be looked up after a restart, and the files that it names open', async () => {
  const { app, browser, model, folder } = window
  const report = 'See [the report](report.md).'
  model.setScript([
    [{ tool: 'Write', input: { file_path: 'report.md', content: 'All the figures' } }],
    [{ text: report }],
  ])
  const job = { name: 'Report', prompt: 'Write it', workingFolder: folder, madeBy: 'owner' as const }
  const { invoke, close } = connect(app.address)
  await window.page.close()
  await invoke('CronScheduler.addJob', { ...job, schedule: { kind: 'at', at: Date.now() + 1000 } })
  close()
  window.page = await openWindow(browser, app.address)
  const notice = window.page.getByRole('listitem').filter({ hasText: 'See the report' })
  await notice.getByRole('button', { name: 'the report' }).click()
  await window.page.getByText('All the figures').first().waitFor()
  await notice.getByRole('button', { name: 'Close' }).click()
  await notice.waitFor({ state: 'detached' })
  await window.page.close()
  const again = await app.restart()
  Object.assign(window, { app: again, page: await openWindow(browser, again.address) })
  await window.page.getByRole('tab', { name: 'Cron' }).click()
  await panel().getByText('Runs', { exact: true }).click()
  const run = panel().getByRole('article').filter({ hasText: 'See [the report]' })
  await run.getByRole('button').first().press('Enter')
  await run.getByRole('button', { name: 'Whole text' }).press('Enter')
  const dialog = window.page.getByRole('dialog')
  await dialog.getByText('Write report.md').waitFor()
  await dialog.getByRole('button', { name: 'the report' }).click()
  await window.page.getByText('All the figures').first().waitFor()
  await dialog.waitFor({ state: 'detached' })
  await panel().getByText('Jobs', { exact: true }).click()
  await card('Report').getByRole('button', { name: 'Delete job' }).press('Enter')
  await card('Report').waitFor({ state: 'detached' })
})

test('a job that is turned off stays below the finger until its user has left the list', async () => {
  const { page } = window
  const names = () =>
    panel()
      .locator('article')
      .evaluateAll((jobs) => jobs.map((job) => job.ariaLabel))
  const before = await names()
  expect(before).toHaveLength(2)
  const first = card(before[0] ?? '').getByRole('switch')
  await first.press('Space')
  await first.and(page.locator(':focus:not(:checked, [aria-checked=true])')).waitFor()
  expect(await names()).toEqual(before)
  await composerOf(page).click()
  await expect.poll(names).toEqual(before.toReversed())
})
