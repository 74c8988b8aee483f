/**
 * One hour of odd sizes, links that change, pipes, devices, endless answers and broken records, at every place where something
 * comes in; half a minute of it where nobody says otherwise. `MINUTES` and `SEED` in the environment lead it further, or the
 * same way again, and `ONLY` names some of the acts.
 */
import { afterAll, beforeAll, expect, onTestFailed, test, vi } from 'vitest'
import { ChannelError } from '#shared/channel/client.ts'
import { createChance } from '../../support/chance.ts'
import { type HostWatch, memoryOf, watchHost } from '../../support/host-watch.ts'
import { OUTSIDE } from '../../support/odd-folder.ts'
import { actsOnFiles } from './files.ts'
import { actsOnPrograms } from './programs.ts'
import { actsOnRecords } from './records.ts'
import { actsOnServers } from './servers.ts'
import { type Acts, type Means, openSite, type Site } from './site.ts'
import { actsOnWeb } from './web.ts'

const MINUTES = Number(process.env.MINUTES ?? 0.5)
const SEED = Number(process.env.SEED ?? 7)
const ONLY = new RegExp(process.env.ONLY ?? '')
/** So many things come in at the same time. */
const AT_ONCE = 3
/** Then whoever has asked gives up. */
const LONGEST_MS = 3000

const MOST_MEMORY = 600
const MOST_AFTERWARDS = 150
const LONGEST_ANSWER_MS = 1000

let site: Site
let watch: HostWatch
const diary: string[] = []

beforeAll(async () => {
  site = await openSite()
  watch = watchHost(site.app)
})
afterAll(() => site.close())

test('whatever comes in from outside, the host answers at once and takes no more memory than there is', {
  timeout: MINUTES * 60_000 + 300_000,
}, async () => {
  const { app, folder } = site
  onTestFailed(() => console.log(`Seed ${SEED}\n${diary.join('\n')}`))
  const until = Date.now() + MINUTES * 60_000
  const ended = new Promise<never>((_resolve, reject) => {
    app.process.once('exit', (code, signal) =>
      reject(new Error(`The host ended with ${code ?? signal}, ${tell(watch.listAll())}`)),
    )
  })
  const places = Array.from({ length: AT_ONCE }, (_, place) => giveOddThings(place, until))
  await Promise.race([ended, Promise.all(places)])
  await watch.stop()

  expect.soft(watch.memory.most, tell(watch.memory.during)).toBeLessThan(MOST_MEMORY)
  expect.soft(watch.answer.most, tell(watch.answer.during)).toBeLessThan(LONGEST_ANSWER_MS)
  expect.soft(await folder.readOutside()).toEqual({ 'a.txt': OUTSIDE })
  expect.soft(app.log()).not.toMatch(/Uncaught exception|Unhandled rejection/)
  // It tidies up twice a minute.
  await vi.waitFor(() => expect(memoryOf(app)).toBeLessThan(MOST_AFTERWARDS), { timeout: 120_000 })
})

/** Each place goes a way of its own, whatever the others do: first through its part of the acts, then as it likes. */
async function giveOddThings(place: number, until: number): Promise<void> {
  const { app } = site
  const chance = createChance(SEED * AT_ONCE + place)
  const means: Means = {
    ...site,
    ...chance,
    ask(name, ...request) {
      const [args] = request
      const limited = [args, AbortSignal.timeout(LONGEST_MS)] as unknown as typeof request
      return watch.during(`${name} ${JSON.stringify(args)?.slice(0, 200)}`, app.invoke(name, ...limited))
    },
  }
  const acts: Acts = {
    ...actsOnFiles(means),
    ...actsOnServers(means),
    ...actsOnWeb(means),
    ...actsOnPrograms(means),
    ...actsOnRecords(means),
  }
  const names = Object.keys(acts).filter((name) => ONLY.test(name))
  const first = names.filter((_name, index) => index % AT_ONCE === place)
  while (first.length || Date.now() < until) {
    const name = first.shift() ?? chance.pick(names)
    const answer = await watch.during(name, Promise.resolve(acts[name]?.())).catch(unlessWrong)
    const [seconds, memory] = [performance.now() / 1000, memoryOf(app)].map(Math.round)
    diary.push(`${seconds} s, ${memory} MB, ${name}: ${describe(answer)}`)
  }
}

/** That the host refuses something is right, and somebody who gives up finds no fault in it either. */
function unlessWrong(error: Error): Error {
  if (error instanceof ChannelError || error.name === 'AbortError') return error
  throw error
}

const tell = (during: string[]) => `seed ${SEED}, during\n${during.join('\n')}\n`

const describe = (answer: unknown) =>
  answer instanceof Error ? String(answer) : String(Object(answer).error ?? 'done').slice(0, 200)
