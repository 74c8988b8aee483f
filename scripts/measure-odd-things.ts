/** Measures how long the host takes to answer, and how much memory it needs, while it is given odd input of every kind. */
import { giveOddThings } from '../tests/e2e/odd-things/give-odd-things.ts'
import { openSite } from '../tests/e2e/odd-things/site.ts'
import { watchHost } from '../tests/support/host-watch.ts'

interface OddFigures {
  /** The longest time that the host took to answer, in milliseconds. */
  answer: number
  /** In MB. */
  memory: number
}

export async function measureOddThings(): Promise<OddFigures> {
  const site = await openSite()
  try {
    const watch = watchHost(site.app)
    await giveOddThings(site, watch, { minutes: 0.5, seed: 7 })
    await watch.stop()
    return { answer: watch.answer.most, memory: watch.memory.most }
  } finally {
    await site.close()
  }
}
