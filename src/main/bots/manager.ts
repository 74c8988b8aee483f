/** The bots that were started, and how each of them does. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { PluginInstance, PluginState } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'
import type { Router } from './incoming.ts'
import type { Outbox } from './outbox.ts'
import { type RunningBot, runBot } from './running-bot.ts'

/** Whoever presses "Start" hears by then how it goes. */
const LONGEST_TRY_MS = 20_000
/** Timers stand still while the machine sleeps. */
const BETWEEN_TICKS_MS = 5000
const LATEST_TICK_MS = 15_000

export function createBotManager(channel: Channel, router: Router, outbox: Outbox) {
  const running = new Map<string, RunningBot>()
  const states = new Map<string, PluginState>()
  /** The latest start of each, until it is stopped. */
  const starts = new Map<string, object>()

  const getState = (pluginId: string): PluginState =>
    states.get(pluginId) ?? { pluginId, status: 'stopped', reason: undefined }

  const setState = (state: PluginState) => {
    const before = getState(state.pluginId)
    if (before.status === state.status && before.reason === state.reason) return
    states.set(state.pluginId, state)
    console.log(
      `[PluginManager] ${state.pluginId}: ${[state.status, state.reason].filter(Boolean).join(', ')}`,
    )
    channel.emit('PluginHost.pluginEvent', state)
  }

  let lastTick = 0
  /** A connection that has ended while the machine slept would seem open for long. */
  const lookForSleep = () => {
    const hasSlept = Date.now() - lastTick > LATEST_TICK_MS
    lastTick = Date.now()
    if (hasSlept) for (const bot of running.values()) bot.connectAnew()
  }

  const endBot = async (pluginId: string): Promise<void> => {
    const bot = running.get(pluginId)
    running.delete(pluginId)
    setState({ pluginId, status: 'stopped', reason: undefined })
    // What is written by then still shows in the chat.
    if (bot) await Promise.all([router.endAnswers({ pluginId }), bot.stop()])
  }

  return {
    getState,
    getStates: () => [...states.values()],
    setState,
    find: (pluginId: string) => running.get(pluginId),
    /** Also one that waits for its keys, and one that was refused. */
    isStarted: (pluginId: string) => starts.has(pluginId),

    /** For the people of a chat: their answer keeps others waiting, and no network comes back by the second. */
    checkConnection(pluginId: string): void {
      const { status, problem } = getState(pluginId)
      // Without its relay, it hears nothing and still sends.
      if (status !== 'running' && problem !== 'noRelay')
        throw new Error('This bot has no connection at the moment.')
    },

    /** Answers whether this start still counts. Finding its keys may take as long as somebody needs for a password. */
    beginStart(pluginId: string): () => boolean {
      const start = {}
      starts.set(pluginId, start)
      return () => starts.get(pluginId) === start
    },

    /** Settles once it runs, has been refused or is on its way. */
    async startBot(bot: PluginInstance, isWanted: () => boolean): Promise<PluginState> {
      const pluginId = bot.id
      if (!lastTick) setInterval(lookForSleep, BETWEEN_TICKS_MS).unref()
      lastTick ||= Date.now()
      await endBot(pluginId)
      if (!isWanted()) return getState(pluginId)
      const started: RunningBot = runBot(bot, {
        hear: (head, read) => hear(head, read),
        onLost: (messageId, reason) => channel.emit('PluginHost.messageLost', { messageId, reason }),
        onState(state) {
          if (running.get(pluginId) !== started) return
          if (state.status === 'error') {
            running.delete(pluginId)
            void router.endAnswers({ pluginId })
          }
          setState({ pluginId, ...state })
        },
      })
      const hear = router.listenTo({
        running: started,
        status: () => getState(pluginId).status,
        isStopped: () => running.get(pluginId) !== started,
      })
      running.set(pluginId, started)
      setState({ pluginId, status: 'connecting', reason: undefined })
      outbox.resume(started)
      void router.resume(pluginId)
      const given = new AbortController()
      await Promise.race([started.whenTried, sleep(LONGEST_TRY_MS, undefined, given).catch(() => undefined)])
      given.abort()
      return getState(pluginId)
    },

    async stopBot(pluginId: string): Promise<void> {
      starts.delete(pluginId)
      await endBot(pluginId)
    },

    /** The application quits, and its page is gone already. */
    async stopAll(): Promise<void> {
      const bots = [...running.values()]
      running.clear()
      await Promise.all(bots.map((bot) => bot.stop()))
    },

    /** What its answers were written by is gone. */
    pageLeft(): void {
      for (const bot of running.values()) void bot.interruptReplies()
    },
  }
}

export type BotManager = ReturnType<typeof createBotManager>
