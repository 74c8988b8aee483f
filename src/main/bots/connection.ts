/**
 * How a bot stays connected: it listens as long as its platform lets it, reconnects by itself after every loss, and repeats
 * each delivery until the platform has taken or refused it. As soon as one attempt gets through, all that are waiting try
 * again.
 */
import { errorMessage } from '#shared/error-message.ts'
import type { PluginState } from '#shared/services/bots.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { NotYet, OwnerNeeded, Passing, Unreachable } from './failures.ts'
import type { Note, Platform } from './platform.ts'
import { createWaits } from './waits.ts'

export type ConnectionState = Omit<PluginState, 'pluginId'>

interface Options {
  onState(state: ConnectionState): void
  /** Called when a delivery has to wait. */
  onDelay(): void
}

/** A connection that has held for so long was a good one, and the next one is tried at once. */
const STEADY_MS = 30_000

export type Connection = ReturnType<typeof keepConnected>

export function keepConnected(opened: Promise<Platform>, { onState, onDelay }: Options) {
  const ending = new AbortController()
  const { signal } = ending
  const firstAttempt = Promise.withResolvers<void>()
  const waits = createWaits()
  let attempt = new AbortController()
  let failedAttempts = 0
  let state: ConnectionState = { status: 'connecting', reason: undefined }
  let note: Note | undefined
  /**
   * Why deliveries wait for the network, by delivery. The bot counts as connecting then, even if it still hears a relay on
   * this machine.
   */
  const unreached = new Map<object, string>()

  const showState = () => {
    if (signal.aborted) return
    const [reason] = unreached.values()
    if (state.status !== 'running') onState(state)
    else onState(reason ? { status: 'connecting', reason, problem: 'lost' } : { ...state, ...note })
  }
  const setState = (next: ConnectionState) => {
    state = next
    showState()
    firstAttempt.resolve()
  }

  const giveUp = (reason: OwnerNeeded) => {
    if (signal.aborted) return
    setState({ status: 'error', reason: reason.message, problem: reason.problem ?? undefined })
    ending.abort(reason)
  }

  const listen = async () => {
    const platform = await opened
    while (!signal.aborted) {
      let began = performance.now()
      attempt = new AbortController()
      const ended = AbortSignal.any([signal, attempt.signal])
      let reason: unknown
      try {
        const listening = await unlessAborted(platform.listen(ended), ended)
        if (listening) {
          const since = performance.now()
          setState({ status: 'running', reason: undefined, ...listening.note })
          waits.endAll()
          reason = await unlessAborted(listening.lost, ended)
          began = performance.now()
          if (began - since > STEADY_MS) failedAttempts = 0
        }
      } catch (error) {
        reason = error
      }
      if (reason instanceof OwnerNeeded) throw reason
      if (ended.aborted) {
        setState({ status: 'connecting', reason: 'The computer was asleep.', problem: 'asleep' })
        continue
      }
      attempt.abort()
      const problem = reason instanceof Passing ? reason.problem : 'lost'
      setState({ status: 'connecting', reason: errorMessage(reason), problem })
      await waits.after({ error: reason, began, failures: failedAttempts++ }, signal)
    }
  }
  listen().catch((error) =>
    giveUp(error instanceof OwnerNeeded ? error : new OwnerNeeded(errorMessage(error))),
  )

  return {
    /** Aborts when the bot is stopped, or only its owner can help. */
    signal,
    /** Shows the note as long as the bot runs. */
    setNote(next: Note | undefined): void {
      note = next
      showState()
    },
    /** Settles after the first attempt to connect, however that went. */
    whenTried: firstAttempt.promise,

    /** Repeats a delivery until the platform has taken or refused it. */
    async untilTaken<Answer>(deliver: () => Promise<Answer>, wanted = signal): Promise<Answer> {
      const both = AbortSignal.any([signal, wanted])
      try {
        for (let failures = 0; ; failures++) {
          if (signal.reason instanceof OwnerNeeded) throw signal.reason
          if (both.reason?.name === 'TimeoutError')
            throw new Error('It was not sent: the platform has not taken it in time.')
          if (both.aborted) throw new Error('It was not sent: the bot or its agent has been stopped.')
          const began = performance.now()
          try {
            const answer = await deliver()
            if (unreached.delete(deliver)) waits.endAll()
            return answer
          } catch (error) {
            if (error instanceof OwnerNeeded) giveUp(error)
            if (!(error instanceof NotYet)) throw error
            onDelay()
            if (error instanceof Unreachable) unreached.set(deliver, error.message)
            else unreached.delete(deliver)
            showState()
            await waits.after({ error, began, failures }, both)
          }
        }
      } finally {
        unreached.delete(deliver)
        showState()
      }
    },

    /**
     * Drops the connection and opens another one. After the machine has slept, the old one may be dead although it looks
     * open.
     */
    connectAnew(): void {
      failedAttempts = 0
      attempt.abort()
      waits.endAll()
    },

    end(): void {
      ending.abort()
      firstAttempt.resolve()
    },
  }
}
