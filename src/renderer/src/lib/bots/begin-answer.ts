/** Puts what was written in a chat into its conversation, and lets the bot's agent answer it. */
import { nanoid } from 'nanoid'
import type { PluginImage, PluginSessionTask } from '#shared/services/bots.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { fitPicture } from '../../base/fit-picture.ts'
import { withValue } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { findPlugin } from '../../stores/bot-store.ts'
import { isFullyLoaded } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { findModel } from '../../stores/provider/choices.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { untilLoaded } from '../../stores/when-loaded.ts'
import { describeRefusal } from '../agent/model-refusal.ts'
import { beginTurn, noteUser } from '../agent/send-message.ts'
import { prepareTurnModel, type TurnModel } from '../agent/turn-model.ts'
import { toChatMessage } from './chat-message.ts'
import { hearVoice } from './hear-voice.ts'
import { CANNOT_ANSWER } from './outside-text.ts'
import { tellUnanswered } from './tell-owner.ts'

/**
 * Answers what the chat has to be told in place of an answer, such as that no model is set up; empty when nobody waits for
 * one any more.
 */
export async function beginAnswer({
  sessionId,
  tasks,
  goesOn,
  signal,
}: {
  sessionId: string
  tasks: PluginSessionTask[]
  /** The agent goes on with an answer that it had begun, besides answering these tasks. */
  goesOn: boolean
  signal: AbortSignal
}): Promise<string | undefined> {
  const chat = useChatStore.getState()
  const find = () => findSession(useChatStore.getState(), sessionId)
  for (const store of [useProviderStore, useSettingsStore]) await untilLoaded(store)
  const found = find()
  if (!found) throw new Error('The conversation is gone.')

  const plugin = findPlugin(found.pluginId)
  const model = await prepareTurnModel(found)
  const seesPictures = 'config' in model && canSeePictures(model)
  const heard: HeardTask[] = []
  for (const task of tasks) heard.push(await hear(task, seesPictures, signal))
  const session = find()
  if (signal.aborted) return ''
  if (!session || !isFullyLoaded(session)) throw new Error('The conversation could not be read.')

  const questions = heard.flatMap(({ task }) => (task.isStored ? [] : toChatMessage(task, seesPictures)))
  removeBlankAnswer(sessionId)
  if (tasks.length && tasks.every(({ isOver }) => isOver)) {
    noteUnanswered(sessionId, questions, texts.t('bots.askedAgain', { ns: 'chat' }))
    return ASK_AGAIN
  }
  if ('refused' in model) {
    const { title, description } = describeRefusal(model.refused)
    const reason = withValue(title, description)
    noteUnanswered(sessionId, questions, reason)
    useAgentStore.getState().setSessionStatus(sessionId, 'failed')
    if (found.pluginId) tellUnanswered(found.pluginId, reason, sessionId)
    return CANNOT_ANSWER
  }
  const [first] = heard
  if (first?.notice && heard.every(({ notice }) => notice) && !goesOn) {
    noteUnanswered(sessionId, questions, first.reason ?? first.notice)
    return first.notice
  }
  const last = questions.pop()
  for (const question of questions) chat.addMessage(sessionId, question)
  if (tasks.length) noteUser(sessionId)
  const { chatType, senderId, senderName, isInit = false, supportsStreaming = false } = tasks.at(-1) ?? {}
  const streams = supportsStreaming && plugin?.features?.streamingReply !== false
  const asked = { chatType, senderId, senderName, streams, writesMemory: isInit }
  beginTurn({ config: { ...model.config, sessionId }, session, asked }, last)
  return undefined
}

interface HeardTask {
  task: PluginSessionTask
  /** Tells the chat why there is nothing to answer: the task was a voice message alone, and nobody could understand it. */
  notice?: string | undefined
  /** Tells the bot's owner the same. */
  reason?: string | undefined
}

async function hear(task: PluginSessionTask, seesPictures: boolean, signal: AbortSignal): Promise<HeardTask> {
  const { text, notice, reason } = await hearVoice(task, signal)
  const images: PluginImage[] = []
  // Pictures are kept no larger than the model sees them, since a busy chat has many.
  for (const image of task.images ?? []) images.push(seesPictures ? await fitPicture(image, signal) : image)
  const isVoiceAlone = task.content === VOICE_NOTE && !images.length
  return { task: { ...task, content: text, images }, ...(isVoiceAlone && { notice, reason }) }
}

const canSeePictures = ({ config }: TurnModel): boolean =>
  findModel(useProviderStore.getState(), config)?.supportsVision ?? false

/** Removes the answer of a run that was ended before it had said or done anything, since there was more to read. */
function removeBlankAnswer(sessionId: string): void {
  const { getSessionMessages, removeLastAssistantMessage } = useChatStore.getState()
  const last = getSessionMessages(sessionId).at(-1)
  const isBlank =
    last?.role === 'assistant' &&
    (typeof last.content === 'string'
      ? !last.content.trim()
      : last.content.every(({ type }) => type === 'thinking'))
  if (isBlank) removeLastAssistantMessage(sessionId)
}

/** Keeps in the conversation what was written to a bot before it was stopped. */
export function leaveUnanswered(sessionId: string, tasks: PluginSessionTask[]): void {
  const questions = tasks.filter(({ isInit, isStored }) => !isInit && !isStored)
  if (!questions.length) return
  const messages = questions.map((task) => toChatMessage(task, true))
  noteUnanswered(sessionId, messages, texts.t('bots.unanswered', { ns: 'chat' }))
}

/** Puts the questions into the conversation, with the reason why they got no answer, which the bot's owner sees there. */
function noteUnanswered(sessionId: string, questions: UnifiedMessage[], reason: string): void {
  const { addMessage } = useChatStore.getState()
  for (const question of questions) addMessage(sessionId, question)
  const failure = { type: 'failure' as const, text: reason }
  // Without these ids, the answer would be signed by the model that is in use elsewhere.
  const { providerId, modelId } = findSession(useChatStore.getState(), sessionId) ?? {}
  const model = providerId && modelId ? { providerId, modelId } : {}
  const answer = { ...model, id: nanoid(), role: 'assistant' as const, source: 'bot' as const }
  addMessage(sessionId, { ...answer, content: [failure], createdAt: Date.now() })
}

const ASK_AGAIN =
  '⚠️ 之前的消息没有得到回复，请重新发送。\nYour earlier message was not answered. Please ask again.'
