/** Names a new conversation by its first words, in the background: the answer never waits for its name. */

import { textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { isOnOwnNetwork } from '../../base/api/own-network.ts'
import type { ProviderConfig, ProviderType } from '../../base/api/provider.ts'
import { beginningOf } from '../../base/cut-text.ts'
import { stripSystemReminders } from '../../stores/chat/clean-up.ts'
import { UNTITLED } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { ensureProviderAuthReady } from '../provider-sign-in/provider-auth.ts'
import { askModel } from './ask-model.ts'
import { findFastModel } from './fast-model.ts'
import { readConversation } from './replaced-messages.ts'
import type { Run } from './runs.ts'
import { SESSION_ICONS } from './session-icons.ts'

export interface SessionTitle {
  title: string
  icon: string
}

interface TitleWish {
  message: string
  /**
   * The model that answers the conversation. Only a model of the same provider names it: others were not told what it says.
   */
  answering: ProviderConfig
  signal: AbortSignal
}

const LONGEST_MESSAGE = 500
const LONGEST_TITLE = 40
const TIME_LIMIT_MS = 60_000
/** In tokens. A name takes thirty, and what many models think before it, whatever they are told, several hundred. */
const LONGEST_ANSWER = 2000
const DEFAULT_ICON = 'message-square'

const TITLE_SYSTEM_PROMPT = `You are a title generator. Given a user message, produce:
1. A concise title (max 30 characters) that summarizes the intent.
2. Pick ONE icon name from the following list that best represents the topic:
${SESSION_ICONS.join(', ')}

Reply with ONLY a JSON object in this exact format (no markdown, no explanation):
{"title":"your title here","icon":"icon-name"}`

/**
 * Stops a model on the user's own network that is naming a conversation. It gives way to the next answer in any
 * conversation. The name is tried again after the next answer in its own.
 */
let naming: AbortController | undefined

/**
 * A model on the user's own network names the conversation after the answer, since it takes one request at a time. Elsewhere
 * the name comes while the answer is being written, as an agent may be at it for an hour. If that fails, it is tried again
 * after the answer: many a small account takes one request at a time, too.
 */
export function nameBesideAnswer(run: Run, answerId: string, answering: ProviderConfig): void {
  naming?.abort()
  const { sessionId, signal } = run
  if (!isUnnamed(sessionId)) return
  const isNear = isOnOwnNetwork(answering.baseUrl)
  const questions = readConversation(sessionId, answerId).filter(isQuestion)
  // A question that is only a picture gives no name yet.
  const message = questions.map(readWords).find((words) => words.trim()) ?? ''
  let firstAttempt: Promise<void> | undefined
  const stopWaiting = useChatStore.subscribe(({ getSessionMessages }) => {
    const answer = getSessionMessages(sessionId).findLast(({ id }) => id === answerId)
    if (isNear || !answer?.content.length) return
    stopWaiting()
    firstAttempt = nameSession(sessionId, { message, answering, signal })
  })
  run.whenEnded(async () => {
    stopWaiting()
    await firstAttempt
    const giveWay = new AbortController()
    if (isNear) naming = giveWay
    await nameSession(sessionId, { message, answering, signal: AbortSignal.any([signal, giveWay.signal]) })
  })
}

const readWords = (question: UnifiedMessage) => textsOf(stripSystemReminders(question).content).join('\n')

const isUnnamed = (sessionId: string) => findSession(useChatStore.getState(), sessionId)?.title === UNTITLED

/** The user may have typed a name of his own before the answer comes, and that one stays. */
export async function nameSession(sessionId: string, wish: TitleWish): Promise<void> {
  if (!isUnnamed(sessionId)) return
  const named = await generateSessionTitle(wish)
  if (!named || !isUnnamed(sessionId)) return
  const { updateSessionTitle, updateSessionIcon } = useChatStore.getState()
  updateSessionTitle(sessionId, named.title)
  updateSessionIcon(sessionId, named.icon)
}

/** Answers nothing when the model cannot be asked or gives no usable answer; the next message tries again. */
export async function generateSessionTitle({
  message,
  answering,
  signal,
}: TitleWish): Promise<SessionTitle | undefined> {
  const text = beginningOf(message, LONGEST_MESSAGE)
  if (!text.trim()) return undefined
  try {
    const config = await findConfig(answering)
    const limit = AbortSignal.any([AbortSignal.timeout(TIME_LIMIT_MS), signal])
    return (
      config &&
      readTitle(
        await askModel({ config, systemPrompt: TITLE_SYSTEM_PROMPT, text, signal: limit, mayBeCutOff: true }),
      )
    )
  } catch {
    // If the model cannot answer, the user learns why from the answer to his message.
    return undefined
  }
}

async function findConfig(answering: ProviderConfig): Promise<ProviderConfig | undefined> {
  const { providerId } = answering
  if (providerId && !(await ensureProviderAuthReady(providerId))) return undefined
  const connection = providerId ? findFastModel(answering) : getFallbackConnection()
  if (!connection || (!connection.apiKey && connection.requiresApiKey !== false)) return undefined
  return { ...connection, maxTokens: LONGEST_ANSWER, temperature: 0.3 }
}

/** The only connection that an early version kept in the settings, for users who have set up no provider. */
function getFallbackConnection(): ProviderConfig | undefined {
  const { provider, apiKey, baseUrl, fastModel } = useSettingsStore.getState()
  if (!apiKey || !fastModel) return undefined
  return { type: provider as ProviderType, apiKey, baseUrl: baseUrl || undefined, model: fastModel }
}

const FENCES = /```(?:json)?(.*?)```/gis

function readTitle(answer: string): SessionTitle | undefined {
  const text = answer.replace(FENCES, '$1').trim()
  const object = findObject(text)
  // An object that broke off would make a name of brackets and quotes.
  if (!object && /\{\s*"/.test(text)) return undefined
  const title = String(object ? (object.title ?? '') : text.replace(/[{}]/g, ''))
    .trim()
    .replace(/^["']|["']$/g, '')
    .trim()
  if (!title) return undefined
  return {
    title: title.length > LONGEST_TITLE ? `${beginningOf(title, LONGEST_TITLE)}...` : title,
    icon: String(object?.icon ?? '').trim() || DEFAULT_ICON,
  }
}

/** Models like to put a sentence around the object that they were asked for. */
function findObject(text: string): { title?: unknown; icon?: unknown } | undefined {
  const object = text.match(/\{.*\}/s)?.[0]
  try {
    return object && JSON.parse(object)
  } catch {
    return undefined
  }
}
