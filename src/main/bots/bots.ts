/*
 * Connects the bot services of the main process to the channel on which other parts of the
 * application call them. One call to the register function builds a bot list, a router, an outbox
 * and a manager, and the handlers share these for as long as the application runs. Requests to
 * send go through a running bot found in the manager, either directly or through the outbox when
 * the caller passes `kept`. Bots that start with the application are started in a later hook, and
 * a shared promise tells waiting messages when that round is over.
 */
import type { Done, Failed } from '#shared/answers.ts'
import { keyOfChat } from '#shared/bot-chats.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginAction, PluginGroup, PluginGroupMessage, PluginSent } from '#shared/services/bots.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { answering, doing } from '../answering.ts'
import { countMessages } from '../db/messages.ts'
import { findSessionByChat, getSessionRow, listBotSessions } from '../db/sessions.ts'
import type { Host } from '../host.ts'
import { openBotList } from './bot-list.ts'
import { listLatestMessages, modelOf } from './conversations.ts'
import { createFeishuActions } from './feishu/actions.ts'
import { createRouter } from './incoming.ts'
import { createBotManager } from './manager.ts'
import { openMovedChats } from './moved-chats.ts'
import { createOutbox } from './outbox.ts'
import { moveOwners } from './owner-folders.ts'
import { PLUGIN_PROVIDERS } from './providers.ts'
import type { RunningBot } from './running-bot.ts'
import { downloadVoice } from './voice.ts'

/**
 * How long a message waits for a bot to start with the application. The start may hang at a locked storage of keys, with
 * nobody there to open it.
 */
const LONGEST_START_MS = 60_000

export function registerBotHandlers(host: Host): void {
  const { channel, afterStart, whenStopping } = host
  const list = openBotList(host)
  const router = createRouter(channel, list, openMovedChats(host))
  const { conversations } = router
  moveOwners(conversations).catch((error) => {
    console.error('[PluginHost] Folders of earlier conversations could not be left:', error)
  })
  const outbox = createOutbox(channel)
  const manager = createBotManager(channel, router, outbox)
  // The outbox closes before the bots stop, and the hook settles only after `stopAll` has.
  whenStopping('bots', async () => {
    outbox.close()
    await manager.stopAll()
  })
  channel.onPageLeft(manager.pageLeft)

  // `beginStart` runs before the first await, and the `isWanted` it returns goes on to `startBot`
  // once the bot has been looked up. An error thrown in between becomes both the bot's state and
  // the answer, so the state shows the same reason the caller gets. An unknown id only gives a
  // failed answer and sets no state.
  const startPlugin = async (id: string): Promise<Done | Failed> => {
    const isWanted = manager.beginStart(id)
    try {
      const bot = await list.find(id)
      if (!bot) return { success: false, error: 'Plugin not found' }
      const { status, reason } = await manager.startBot(bot, isWanted)
      if (status === 'error') return { success: false, error: reason ?? 'Unknown error' }
      return { success: true }
    } catch (error) {
      // A start fails, for example, when the storage of keys is locked.
      const reason = errorMessage(error)
      manager.setState({ pluginId: id, status: 'error', reason })
      return { success: false, error: reason }
    }
  }

  /**
   * Settles once all bots that start with the application have been started, or have failed to. Before that, a bot that does
   * not run may still be about to start.
   */
  const started = Promise.withResolvers<void>()
  afterStart(async () => {
    try {
      const bots = await list.read()
      // Only an explicit `false` keeps an enabled bot from starting: with no `features`, or with
      // `autoStart` undefined, it is started.
      const wanted = bots.filter(({ enabled, features }) => enabled && features?.autoStart !== false)
      // The owner may have started a bot already, and a second start would end the first.
      await Promise.all(wanted.filter(({ id }) => !manager.isStarted(id)).map(({ id }) => startPlugin(id)))
    } finally {
      // Resolves even if the list could not be read. Otherwise a message that waits for the start
      // would be held until its own limit of 60 seconds.
      started.resolve()
    }
  })

  // Does nothing for an unknown session. A session without a plugin id is looked up as an empty
  // id, and the router is called whether or not the manager finds a bot.
  const endAnswersIn = async (sessionId: string) => {
    const session = getSessionRow(sessionId)
    if (session) await router.endAnswersIn(session, manager.find(session.plugin_id ?? ''))
  }

  const findRunning = (pluginId: string): RunningBot => {
    const bot = manager.find(pluginId)
    if (bot) return bot
    throw new Error(`Plugin ${pluginId} is not running`)
  }

  channel.serve('PluginHost', {
    listProviders: () => PLUGIN_PROVIDERS,
    listPlugins: list.list,
    readPlugins: list.read,
    addPlugin: doing(list.add, errorMessage),
    updatePlugin: answering(async ({ id, patch }) => {
      const plugin = await list.update(id, patch)
      if (!plugin) throw new Error('Plugin not found')
      if (patch.enabled === false) await manager.stopBot(id)
      // Tests for the key, not its value, so a patch of `{ model: undefined }` also passes the
      // model on to the bot's sessions, while `{ enabled: true }` leaves them alone.
      if ('providerId' in patch || 'model' in patch) {
        const model = modelOf(plugin)
        await Promise.all(
          listBotSessions(id).map((session) => conversations.updateSession({ id: session.id, patch: model })),
        )
      }
      return { plugin }
    }, errorMessage),
    removePlugin: doing(async (id) => {
      const bot = (await list.read()).find((known) => known.id === id)
      // Checked before anything is stopped or deleted, so a refused removal changes nothing. The
      // steps after it run in order, and a failure in one leaves the later ones undone.
      if (bot?.builtin) throw new Error('Built-in plugins cannot be removed')
      await manager.stopBot(id)
      await list.remove(id)
      await outbox.forget(id)
      await Promise.all(listBotSessions(id).map((session) => conversations.deleteSession(session.id)))
    }, errorMessage),

    startPlugin,
    async stopPlugin(id) {
      await manager.stopBot(id)
      return { success: true }
    },
    getStatus: manager.getState,
    getStatuses: manager.getStates,

    async execPlugin({ pluginId, kept, waitsForStart, fromChat, ...request }, signal) {
      // Waits only if the bot is not running yet. The wait ends when the round of starts is over,
      // the caller aborts or 60 seconds pass; a bot still missing after the round makes
      // `findRunning` throw.
      if (waitsForStart && !manager.find(pluginId)) {
        const isOver = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_START_MS)])
        await unlessAborted(started.promise, isOver)
      }
      const bot = findRunning(pluginId)
      if (fromChat) {
        // The connection is checked only for a caller that did not ask to wait for the start; the
        // check of the place applies to both.
        if (!waitsForStart) manager.checkConnection(pluginId)
        await checkPlace(bot, request)
      }
      // Only a `sendMessage` with `kept` goes through the outbox. Every other action, and a
      // message without `kept`, is carried out directly and gets the caller's signal.
      if (!kept || request.action !== 'sendMessage') return act(bot, request, signal)
      const { chatId, content } = request.params
      // `tasksDone` is not awaited, so that both changes reach the disk together: a question is answered once its answer is
      // kept.
      void router.tasksDone({ taskIds: kept.taskIds ?? [] })
      return outbox.send({ pluginId, chatId, content }, kept, (noteLeft) =>
        bot.send(chatId, content, { noteLeft }),
      )
    },

    async startStream({ pluginId, chatId, initialContent = '', messageId }) {
      try {
        // A bot that is not running gives undefined here, which the comparison with `true` turns
        // into `ok: false`.
        const isOpen = await manager.find(pluginId)?.openReply(chatId, initialContent, messageId)
        return { ok: isOpen === true, supportsStreaming: isOpen === true }
      } catch (error) {
        console.error('[PluginStream] Failed to start streaming:', error)
        return { ok: false, error: errorMessage(error) }
      }
    },
    updateStream: ({ pluginId, chatId, content }) => ({
      ok: manager.find(pluginId)?.updateReply(chatId, content) ?? false,
    }),
    async finishStream({ pluginId, chatId, content, kept }, signal) {
      const bot = manager.find(pluginId)
      // Without an open reply this returns before `tasksDone`, so the tasks in `kept` are not
      // reported as done.
      if (!bot?.hasReply(chatId)) return { ok: false }
      try {
        if (!kept) return { ok: await bot.finishReply(chatId, content, { wanted: signal }) }
        void router.tasksDone({ taskIds: kept.taskIds ?? [] })
        // The outbox receives this function and supplies `noteLeft`, through which the bot can
        // report pieces of the text. The caller's signal is passed on only in the case without
        // `kept`.
        const finish = (noteLeft: (pieces: string[]) => void) =>
          bot.finishReply(chatId, content, { noteLeft })
        return { ok: await outbox.send({ pluginId, chatId, content }, kept, finish) }
      } catch (error) {
        return { ok: false, error: errorMessage(error) }
      }
    },

    listSessions: listBotSessions,
    listAllSessions: () => listBotSessions(),
    listSessionMessages: listLatestMessages,
    findSessionByChat,
    async clearSessionMessages({ sessionId }) {
      await endAnswersIn(sessionId)
      // Counted before the messages are cleared, since the number could not be read from them
      // afterwards.
      const deleted = countMessages(sessionId)
      await conversations.clearMessages(sessionId)
      return { deleted }
    },
    async deleteSession({ sessionId }) {
      await endAnswersIn(sessionId)
      await conversations.deleteSession(sessionId)
      return { ok: true }
    },
    answersStopped: router.answersStopped,
    tasksTaken: router.tasksTaken,
    tasksDone: router.tasksDone,
    downloadVoice: downloadVoice(manager),
    ...createFeishuActions(manager),
  })
}

/**
 * Throws if a message would go to a channel. Other actions pass unchecked, as does a chat that has
 * a session with this bot. A platform without `isChannel` also lets the message through.
 */
async function checkPlace(bot: RunningBot, { action, params }: PluginAction): Promise<void> {
  // A chat in which somebody has written to the bot is no channel.
  if (action !== 'sendMessage' || findSessionByChat(keyOfChat(bot.bot.id, params.chatId))) return
  const platform = await bot.platform()
  if (await platform?.isChannel?.(params.chatId))
    throw new Error('This is a channel, where only its owner publishes something.')
}

/**
 * Carries out one action on a running bot. Missing content is sent as an empty string, not as the
 * word "undefined". Sending and replying need no platform object, so it is fetched only for the
 * two queries, which throw if the platform lacks the matching method.
 */
async function act(
  bot: RunningBot,
  { action, params }: PluginAction,
  signal: AbortSignal,
): Promise<PluginSent | PluginGroupMessage[] | PluginGroup[]> {
  if (action === 'sendMessage')
    return bot.send(params.chatId, String(params.content ?? ''), { wanted: signal })
  if (action === 'replyMessage') return bot.reply(params.messageId, String(params.content ?? ''), signal)
  const platform = await bot.platform()
  if (action === 'getGroupMessages') {
    // A missing count means 20, but a count of 0 is passed on as 0, because `??` replaces only
    // null and undefined.
    if (platform?.getMessages) return platform.getMessages(params.chatId, params.count ?? 20)
    throw new Error(
      'This platform tells bots nothing of earlier messages. That does not mean that there are none.',
    )
  }
  if (action === 'listGroups') {
    if (platform?.listGroups) return platform.listGroups()
    throw new Error('This platform does not tell a bot in which chats it is.')
  }
  // `satisfies never` makes the type check fail when `PluginAction` gains an action that no branch
  // above handles. At run time an unknown action from a caller ends here with an error.
  throw new Error(`Unknown action: ${action satisfies never}`)
}
