/** The bots that were started, and how each of them does. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { PluginInstance, PluginState } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'
import type { Router } from './incoming.ts'
import type { Outbox } from './outbox.ts'
import { type RunningBot, runBot } from './running-bot.ts'

/** After this time, the button "Start" has an answer even when the bot is still connecting. */
const LONGEST_TRY_MS = 20_000
/** Timers stand still while the machine sleeps, so a tick that comes late shows that it has slept. */
const BETWEEN_TICKS_MS = 5000
const LATEST_TICK_MS = 15_000

export function createBotManager(channel: Channel, router: Router, outbox: Outbox) {
  const running = new Map<string, RunningBot>()
  const states = new Map<string, PluginState>()
  /** The latest start of each bot, by its id, until the bot is stopped. */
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
  /** Connects all bots anew after the machine has slept: a connection that ended meanwhile would seem open for long. */
  const lookForSleep = () => {
    const hasSlept = Date.now() - lastTick > LATEST_TICK_MS
    lastTick = Date.now()
    if (hasSlept) for (const bot of running.values()) bot.connectAnew()
  }

  const endBot = async (pluginId: string): Promise<void> => {
    const bot = running.get(pluginId)
    running.delete(pluginId)
    setState({ pluginId, status: 'stopped', reason: undefined })
    // Half-written answers stay in their chats, with a note that they were interrupted.
    if (bot) await Promise.all([router.endAnswers({ pluginId }), bot.stop()])
  }

  return {
    getState,
    getStates: () => [...states.values()],
    setState,
    find: (pluginId: string) => running.get(pluginId),
    /** True also for a bot that waits for its keys, and for one that was refused. */
    isStarted: (pluginId: string) => starts.has(pluginId),

    /**
     * Fails when the bot has no connection. Requests from the people of a chat do not wait for one: their answer would keep
     * others waiting.
     */
    checkConnection(pluginId: string): void {
      const { status, problem } = getState(pluginId)
      // Without its relay, a bot hears nothing and can still send.
      if (status !== 'running' && problem !== 'noRelay')
        throw new Error('This bot has no connection at the moment.')
    },

    /**
     * Answers a function that tells whether this is still the bot's latest start. The bot's keys may wait for a password,
     * and the user can stop the bot or start it again meanwhile.
     */
    beginStart(pluginId: string): () => boolean {
      const start = {}
      starts.set(pluginId, start)
      return () => starts.get(pluginId) === start
    },

    /** Settles once the first attempt to connect has succeeded or failed, or after `LONGEST_TRY_MS`. */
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

    /** Stops all bots when the application ends. The page is gone by then, so it has no answers to end. */
    async stopAll(): Promise<void> {
      const bots = [...running.values()]
      running.clear()
      await Promise.all(bots.map((bot) => bot.stop()))
    },

    /** Ends the half-written replies in all chats, since the page that was writing them is gone. */
    pageLeft(): void {
      for (const bot of running.values()) void bot.interruptReplies()
    },
  }
}

export type BotManager = ReturnType<typeof createBotManager>
