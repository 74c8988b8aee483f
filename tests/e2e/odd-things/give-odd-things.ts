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

/** How many acts run at the same time. */
const AT_ONCE = 3
/** How long a request may take before it is cancelled. */
const LONGEST_MS = 3000

interface Way {
  minutes: number
  /** The same seed leads to the same random choices again. */
  seed: number
  /** Runs only acts whose names match. */
  only?: RegExp
  /** Gets a line about each act that has ended. */
  tell?(line: string): void
}

/** Runs acts (`site.ts`) until the time is over, and fails if the host ends before. */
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

/** Runs one act after the other: first its share of all acts, so that each has its turn, then random ones. */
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

/** Returns errors that are no fault of the host, which may refuse a request or be too slow for it. Throws all others. */
function unlessWrong(error: Error): Error {
  if (error instanceof ChannelError || error.name === 'AbortError') return error
  throw error
}

const describe = (answer: unknown) =>
  answer instanceof Error ? String(answer) : String(Object(answer).error ?? 'done').slice(0, 200)
