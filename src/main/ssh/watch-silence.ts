import type { Duplex } from 'node:stream'
import type { Client } from 'ssh2'

/** How often to look whether the line still answers. */
const TICK_MS = 5000
/** When an answer has been missing for this long, the server gets a test request, and as much time again. */
const SILENCE_MS = 15_000
/**
 * A shorter wait, for when somebody needs the line now. It also holds after a sleep, when the line is almost always gone.
 */
const IMPATIENCE_MS = 5000

/** Gives up a line over which nothing comes any more: a network that was left, or a machine that has slept, tells nobody. */
export function watchSilence(
  client: Client,
  stream: Duplex,
  keepAliveMs: number,
  lose: (error?: Error) => void,
) {
  let heardAt = Date.now()
  let isAnswerDue = false
  /** A question that is still without an answer. */
  let asked: { until: number; answered: PromiseWithResolvers<void> } | undefined
  let lastTick = Date.now()
  const endQuestion = () => {
    asked?.answered.resolve()
    asked = undefined
  }
  stream.on('data', () => {
    heardAt = Date.now()
    isAnswerDue = false
    endQuestion()
  })

  const ask = (patience: number) => {
    asked ??= { until: 0, answered: Promise.withResolvers() }
    asked.until = Date.now() + patience
    try {
      // Every server answers a request to end a forwarding, if only by saying no.
      client.unforwardIn('127.0.0.1', 0, () => undefined)
    } catch (error) {
      lose(error as Error)
    }
  }
  const tick = () => {
    const now = Date.now()
    // The machine has slept, or its clock was set, and nobody knows for how long nothing was heard.
    if (Math.abs(now - lastTick) > TICK_MS * 3) ask(IMPATIENCE_MS)
    else if (asked) {
      if (now >= asked.until) lose(new Error('It does not answer any more.'))
    } else {
      const silence = isAnswerDue ? SILENCE_MS : keepAliveMs
      if (silence && now - heardAt >= silence) ask(SILENCE_MS)
    }
    lastTick = now
  }
  const timer = setInterval(tick, TICK_MS)
  timer.unref()
  return {
    stop() {
      clearInterval(timer)
      endQuestion()
    },
    expectAnswer() {
      isAnswerDue = true
    },
    async whenCertain() {
      if (!asked && Date.now() - heardAt >= SILENCE_MS) ask(IMPATIENCE_MS)
      await asked?.answered.promise
    },
  }
}
