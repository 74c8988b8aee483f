/** What stands in a bot's way is told to its owner, who may be elsewhere: once, however many people write to it meanwhile. */
import type { PluginState } from '#shared/services/bots.ts'
import { texts } from '../../locales/texts.ts'
import { nameBot, openBotSettings, usePluginStore } from '../../stores/bot-store.ts'
import { type NotifyItem, useNotifyStore } from '../../stores/notify-store.ts'
import { tellOutside } from '../agent/desktop-notice.ts'

/** Why each bot could not answer: the reasons that its owner was told since its last answer. */
const known = new Map<string, { reasons: Set<string>; toldAt: number }>()

/** The reason is the application's own sentence: what services say may repeat what somebody has written to the bot. */
export function tellUnanswered(botId: string, reason: string, sessionId: string | undefined): void {
  const { reasons = new Set<string>() } = known.get(botId) ?? {}
  if (reasons.has(reason)) return
  known.set(botId, { reasons: reasons.add(reason), toldAt: Date.now() })
  const opens = { text: reason, ...(sessionId && { sessionId }) }
  tell(botId, 'cannotAnswer', reason, { id: `unanswered-${botId}`, opens })
}

/**
 * Shows a notice for which somebody in a chat has asked its agent. That person's words stand only in the conversation. The
 * next such notice takes the place of this one.
 */
export function tellOfChat(botId: string, sessionId: string | undefined, duration: number): void {
  const body = texts.t('bots.somethingNew', { ns: 'notices' })
  const opens = { text: body, ...(sessionId && { sessionId }) }
  useNotifyStore.getState().push(nameBot(botId), body, { id: `bot-${botId}`, duration, opens })
}

/**
 * After an answer, a failure is news again, unless the answer had begun before the last failure was told. An answer of a
 * stopped bot does not count, since nobody has got it.
 */
export function noteAnswered(botId: string, begunAt: number): void {
  const isRunning = usePluginStore.getState().pluginStatuses[botId]?.status === 'running'
  if (isRunning && begunAt >= (known.get(botId)?.toldAt ?? 0)) known.delete(botId)
}

const noticeOf = (botId: string) => `disconnected-${botId}`

/**
 * Tells the owner that a platform refuses the bot, or all that it sends. A user who is just starting the bot sees that in
 * the settings.
 */
export function tellConnection(state: PluginState): void {
  const { pluginId, status, problem, reason } = state
  const hears = problem === 'unknownAddress'
  if (status === 'running' && !hears) useNotifyStore.getState().dismiss(noticeOf(pluginId))
  if (!hears && (status !== 'error' || usePluginStore.getState().startingPluginId === pluginId)) return
  const body =
    problem === 'missing'
      ? texts.t('bots.keysMissing', { ns: 'notices' })
      : problem
        ? texts.t(`plugin.problem.${problem}`, { ns: 'settings', reason, fields: '' })
        : (reason ?? '')
  const label = texts.t('bots.openSettings', { ns: 'chat' })
  tell(pluginId, hears ? 'cannotAnswer' : 'disconnected', body, {
    id: noticeOf(pluginId),
    actions: [{ label, onClick: () => openBotSettings(pluginId), isOffer: true }],
  })
}

function tell(
  botId: string,
  what: 'cannotAnswer' | 'disconnected',
  body: string,
  options: Pick<NotifyItem, 'id' | 'opens' | 'actions'>,
): void {
  const title = texts.t(`bots.${what}`, { ns: 'notices', name: nameBot(botId) })
  useNotifyStore.getState().push(title, body, { ...options, type: 'error', persistent: true })
  void tellOutside(title, body)
}
