/** Gives a host odd sizes, links that change, pipes, devices, endless answers and broken records, wherever something comes in. */
import { ChannelError } from '#shared/channel/client.ts'
import { createChance } from '../../support/chance.ts'
import { type HostWatch, memoryOf } from '../../support/host-watch.ts'
import { actsOnFiles } from './files.ts'
import { actsOnPrograms } from './programs.ts'
import { actsOnRecords } from './records.ts'
import { actsOnServers } from './servers.ts'
import type { Acts, Means, Site } from './site.ts'
import { actsOnWeb } from './web.ts'

/** So many things come in at the same time. */
const AT_ONCE = 3
/** Then whoever has asked gives up. */
const LONGEST_MS = 3000

interface Way {
  minutes: number
  /** The same one leads the same way again. */
  seed: number
  /** Some of the acts, by their names. */
  only?: RegExp
  /** Hears of each act that is over. */
  tell?(line: string): void
}

/** Fails when the host ends. */
export async function giveOddThings(site: Site, watch: HostWatch, way: Way): Promise<void> {
  const until = Date.now() + way.minutes * 60_000
  const ended = new Promise<never>((_resolve, reject) => {
    site.app.process.once('exit', (code, signal) =>
      reject(new Error(`The host ended with ${code ?? signal}, during\n${watch.listAll().join('\n')}`)),
    )
  })
  const places = Array.from({ length: AT_ONCE }, (_, place) => goOneWay(place, until, site, watch, way))
  await Promise.race([ended, Promise.all(places)])
}

/** Each place goes a way of its own, whatever the others do: first through its part of the acts, then as it likes. */
async function goOneWay(
  place: number,
  until: number,
  site: Site,
  watch: HostWatch,
  { seed, only = /./, tell }: Way,
): Promise<void> {
  const { app } = site
  const chance = createChance(seed * AT_ONCE + place)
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
  const names = Object.keys(acts).filter((name) => only.test(name))
  const first = names.filter((_name, index) => index % AT_ONCE === place)
  while (first.length || Date.now() < until) {
    const name = first.shift() ?? chance.pick(names)
    const answer = await watch.during(name, Promise.resolve(acts[name]?.())).catch(unlessWrong)
    const [seconds, memory] = [performance.now() / 1000, memoryOf(app)].map(Math.round)
    tell?.(`${seconds} s, ${memory} MB, ${name}: ${describe(answer)}`)
  }
}

/** That the host refuses something is right, and somebody who gives up finds no fault in it either. */
function unlessWrong(error: Error): Error {
  if (error instanceof ChannelError || error.name === 'AbortError') return error
  throw error
}

const describe = (answer: unknown) =>
  answer instanceof Error ? String(answer) : String(Object(answer).error ?? 'done').slice(0, 200)
