/** What a visitor has planned goes on through a day, at the expense of the bot's owner. */
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChatPlatform } from '#tests/peers/bots/platform-server.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import type { Step } from '#tests/peers/model-server/script.ts'
import { type BotPage, openBotPage } from '#tests/support/bot-page.ts'

const ROOT = join(import.meta.dirname, '../../../../..')
const CLOCK = join(ROOT, 'build', `clock-${process.pid}`)
const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** An hour begins. */
const START = HOUR - (Date.now() % HOUR)

let telegram: ChatPlatform
let page: BotPage
beforeAll(async () => {
  await writeFile(CLOCK, String(START))
  const preload = pathToFileURL(join(ROOT, 'tests/support/set-clock.ts'))
  const { env, ...platform } = await startTelegram()
  telegram = { ...platform, env: { ...env, CLOCK, NODE_OPTIONS: `--import=${preload}` } }
  page = await openBotPage(telegram)
})
afterAll(async () => {
  await page.close()
  await rm(CLOCK)
})

/** The machine has slept meanwhile, and gives the network a moment. */
async function moveTo(minutes: number) {
  for (const later of [0, 20_000]) {
    await writeFile(CLOCK, String(START + minutes * MINUTE + later))
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
}

const listJobs = async () => {
  const jobs = await page.parts.ipcClient.invoke('CronScheduler.listJobs')
  if (jobs.error !== undefined) throw new Error(jobs.error)
  return jobs
}

test('each hour it is told in the chat what came of it, and for a chat that is gone it ends', async () => {
  const asked: Record<string, number> = { Look: 0, Call: 0 }
  page.model.setScript(({ body }): Step[] => {
    const name = JSON.stringify(body).includes('Look again') ? 'Look' : 'Call'
    return [{ text: `${name} ${++(asked[name] as number)}` }]
  })
  const maker = { pluginId: page.botIds[0] ?? '', madeBy: 'chat' as const, deliveryMode: 'none' as const }
  const schedule = { kind: 'every' as const, every: MINUTE }
  for (const [prompt, pluginChatId] of [
    ['Look again', '42'],
    ['Call them', 'gone'],
  ] as const)
    await page.parts.ipcClient.invoke('CronScheduler.addJob', {
      name: prompt,
      prompt,
      schedule,
      ...maker,
      pluginChatId,
    })
  for (let minutes = 10; minutes < 5 * 60; minutes += 20) {
    await moveTo(minutes)
    await page.soon(async () => expect((await listJobs()).some(({ executing }) => executing)).toBe(false))
  }
  await page.soon(() => expect(telegram.sent).toHaveLength(5))
  expect(telegram.sent.map(({ chatId, text }) => [chatId, text.slice(-6)])).toEqual(
    [1, 2, 3, 4, 5].map((count) => ['42', `Look ${count}`]),
  )
  expect(asked).toEqual({ Look: 5, Call: 3 })
  expect((await listJobs()).map(({ name, enabled }) => [name, enabled])).toEqual([
    ['Call them', false],
    ['Look again', true],
  ])
})

test('a run that reads more than anybody needs for it is ended', async () => {
  let asked = 0
  page.model.setScript((): Step[] => {
    asked++
    return [{ usage: { input: 300_000, output: 1 } }, { tool: 'LS', input: {} }]
  })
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
