/**
 * Gives the host odd input for half a minute. `MINUTES` in the environment sets another length, `SEED` repeats the random
 * choices of an earlier run, and `ONLY` runs only acts with matching names. `npm run bench` measures how long the host keeps
 * its window waiting meanwhile.
 */
import { afterAll, beforeAll, expect, onTestFailed, test } from 'vitest'
import { watchHost } from '../../support/host-watch.ts'
import { OUTSIDE } from '../../support/odd-folder.ts'
import { giveOddThings } from './give-odd-things.ts'
import { openSite, type Site } from './site.ts'

const MINUTES = Number(process.env.MINUTES ?? 0.5)
const SEED = Number(process.env.SEED ?? 7)
const ONLY = new RegExp(process.env.ONLY ?? '')

const MOST_MEMORY = 1000

let site: Site
beforeAll(async () => {
  site = await openSite()
})
afterAll(() => site.close())

test('whatever comes in from outside, the host goes on and takes no more memory than there is', {
  timeout: MINUTES * 60_000 + 300_000,
}, async () => {
  const { app, folder } = site
  const diary: string[] = []
  onTestFailed(() => console.log(`Seed ${SEED}\n${diary.join('\n')}`))
  const watch = watchHost(app)
  await giveOddThings(site, watch, {
    minutes: MINUTES,
    seed: SEED,
    only: ONLY,
    tell: (line) => diary.push(line),
  })
  await watch.stop()

  const { most, during } = watch.memory
  expect.soft(most, `seed ${SEED}, during\n${during.join('\n')}\n`).toBeLessThan(MOST_MEMORY)
  expect.soft(await folder.readOutside()).toEqual({ 'a.txt': OUTSIDE })
  expect.soft(app.log()).not.toMatch(/Uncaught exception|Unhandled rejection/)
})
