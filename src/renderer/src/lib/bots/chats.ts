/**
 * The chats of the bots from a message to its answer: one answer at a time in each, and as many in all as there are places.
 * Short messages in a row get one answer to all of them.
 */
import type { PluginSessionTask, StoppedAnswers } from '#shared/services/bots.ts'
import { blocksOf, type CutOffBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { isOnOwnNetwork } from '../../base/api/own-network.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { sleep } from '../../base/pause.ts'
import { findPlugin, usePluginStore } from '../../stores/bot-store.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { getPendingSessionMessages } from '../agent/pending-messages.ts'
import { abortSession } from '../agent/run-control.ts'
import { hasActiveSessionRun, isAnsweringChat, type Run, stopRun, whenSessionRests } from '../agent/runs.ts'
import { dispatchNextQueuedMessage } from '../agent/send-message.ts'
import { abortAllTeammates, hasTeammatesAtWork } from '../agent/teams/team-context.ts'
import { beginAnswer, leaveUnanswered } from './begin-answer.ts'
import { deliverAnswer } from './deliver-answer.ts'
import { getPluginChatId } from './describe-chat.ts'
import { endWorkOfChats } from './end-work.ts'
import { givePlaces, inPlace } from './places.ts'
import { findAnswers, readTexts, readWhole } from './read-reply.ts'
import { openReply, type Reply } from './reply.ts'

interface Chat {
  /** Messages that have come since the last run began, the oldest first. */
  waiting: PluginSessionTask[]
  isAtWork: boolean
  /** The reply that the run under way writes, or that the next run goes on with. */
  reply?: Reply | undefined
  lastHeardAt: number
  /** When the answer was first begun anew because somebody went on writing. From then on, it waits for a pause. */
  begunAnewAt?: number | undefined
}

/** After a silence of this length, somebody who went on writing counts as done. */
const PAUSE_MS = 1500
/** Somebody who writes without a pause gets an answer after this time. */
const LONGEST_PAUSE_MS = 8000
/** A longer answer is stopped, since it keeps one of the places. */
const LONGEST_ANSWER_MS = 15 * 60_000
/** Platforms limit how often a message may change, and nobody reads faster. */
const BETWEEN_UPDATES_MS = 600

/** The chats at work, by the id of their conversation. */
const chats = new Map<string, Chat>()

function getChat(sessionId: string): Chat {
  const chat = chats.get(sessionId) ?? { waiting: [], isAtWork: false, lastHeardAt: 0 }
  chats.set(sessionId, chat)
  return chat
}

/**
 * The ids of all tasks that have come. The host repeats those that wait here when it has lost the page, and that may have
 * been for a moment only.
 */
const heard = new Set<string>()

async function tellTaken(tasks: PluginSessionTask[]): Promise<void> {
  const { whenStored } = useChatStore.getState()
  await Promise.all(tasks.map(({ sessionId }) => whenStored(sessionId)))
  ipcClient.send('PluginHost.tasksTaken', { taskIds: tasks.map(({ taskId }) => taskId) })
}

export function hearChat(task: PluginSessionTask): void {
  if (heard.has(task.taskId)) return
  heard.add(task.taskId)
  const { sessionId, taskId } = task
  if (findPlugin(task.pluginId)?.features?.autoReply === false)
    return void ipcClient.send('PluginHost.tasksDone', { taskIds: [taskId] })
  const chat = getChat(sessionId)
  chat.waiting.push(task)
  chat.lastHeardAt = performance.now()
  noteWaiting(sessionId, chat)
  const { reply } = chat
  if (!task.isInit && leftOfPause(chat) !== 0 && reply && isStillThinking(sessionId, reply)) {
    chat.begunAnewAt ??= chat.lastHeardAt
    goOnLater(sessionId, reply)
  }
  givePlaces()
  void work(sessionId, chat)
}

/** Shows the bot's owner that somebody waits, such as for the end of the owner's own work in the conversation. */
const noteWaiting = (sessionId: string, { waiting }: Chat) =>
  usePluginStore.getState().noteWaiting(sessionId, waiting.length)

/** How long the answer still waits for somebody who goes on writing; undefined for everybody else. */
function leftOfPause({ begunAnewAt, lastHeardAt }: Chat): number | undefined {
  if (begunAnewAt === undefined) return undefined
  const end = Math.min(lastHeardAt + PAUSE_MS, begunAnewAt + LONGEST_PAUSE_MS)
  return Math.max(end - performance.now(), 0)
}

async function untilPause(chat: Chat): Promise<void> {
  for (let left = leftOfPause(chat); left; left = leftOfPause(chat)) await sleep(left)
}

/** Ends the run. The next one goes on with its answer. */
function goOnLater(sessionId: string, reply: Reply, reason?: CutOffBlock['reason']): void {
  reply.isUnfinished = true
  stopRun(sessionId, reason)
}

/** The run that answers the chat has neither said nor done anything yet. */
function isStillThinking(sessionId: string, { isInit, answerIds }: Reply): boolean {
  if (isInit || !hasActiveSessionRun(sessionId)) return false
  const answers = findAnswers(sessionId, answerIds)
  const isFirst =
    answers.length === 1 && answers[0]?.id === useChatStore.getState().streamingMessages[sessionId]
  return isFirst && isBlank(answers[0])
}

const isBlank = (answer: ReturnType<typeof findAnswers>[number] | undefined) =>
  !answer || (!readTexts([answer]) && !JSON.stringify(answer.content).includes('"tool_use"'))

async function work(sessionId: string, chat: Chat): Promise<void> {
  if (chat.isAtWork) return
  chat.isAtWork = true
  while (chat.waiting.length || chat.reply?.isUnfinished) {
    await untilPause(chat)
    await untilOwnerRests(sessionId)
    await inPlace(
      () => listPeople(sessionId, chat),
      () => answer(sessionId, chat),
    )
  }
  chat.isAtWork = false
  forget(sessionId, chat)
}

/**
 * The people who wait for an answer. The conversation's id stands for them where the platform tells nobody's id, and where
 * no message has come and an answer is only continued.
 */
const listPeople = (sessionId: string, { waiting }: Chat): string[] =>
  waiting.length
    ? waiting.map(({ pluginType, senderId }) => (senderId ? `${pluginType} ${senderId}` : sessionId))
    : [sessionId]

function forget(sessionId: string, { isAtWork, reply }: Chat): void {
  if (!isAtWork && !reply) chats.delete(sessionId)
}

/** Waits for the messages that the bot's owner has written in the window, which come before those of the chat. */
async function untilOwnerRests(sessionId: string): Promise<void> {
  while (true) {
    if (hasActiveSessionRun(sessionId)) await untilRunEnds(sessionId)
    if (!getPendingSessionMessages(sessionId).length) return
    await dispatchNextQueuedMessage(sessionId).catch((error) => console.error('[PluginAutoReply]', error))
    // The owner's message could not be sent. The chat does not wait for it, since the owner may be away.
    if (!hasActiveSessionRun(sessionId)) return
  }
}

const untilRunEnds = (sessionId: string) =>
  new Promise<void>((resolve) => whenSessionRests(sessionId, () => resolve()))

async function answer(sessionId: string, chat: Chat): Promise<void> {
  // The conversation is needed to tell its earlier messages from the answer, and a command of the chat may just have changed
  // it.
  await loadConversation(sessionId)
  const tasks = takeTasks(chat)
  noteWaiting(sessionId, chat)
  const goesOn = chat.reply?.isUnfinished || tasks.some(({ isStored }) => isStored)
  const [first] = tasks
  if (!chat.reply && first) {
    const streams = first.supportsStreaming && findPlugin(first.pluginId)?.features?.streamingReply !== false
    chat.reply = openReply({
      ...{ sessionId, pluginId: first.pluginId, chatId: first.chatId, isGroup: first.chatType === 'group' },
      answerIds: new Set(first.isStored ? listUndelivered(sessionId) : []),
      growsBelow: streams ? first.messageId : undefined,
    })
  }
  const { reply } = chat
  if (!reply || hasActiveSessionRun(sessionId)) {
    // The bot's owner has begun a run meanwhile, so the messages of the chat wait for its end.
    chat.waiting.unshift(...tasks)
    return
  }
  Object.assign(reply, { isUnfinished: false, isInit: first?.isInit === true })
  reply.taskIds.push(...tasks.map(({ taskId }) => taskId))
  const { signal } = reply.over
  try {
    const beginning = beginAnswer({ sessionId, tasks, goesOn, signal })
    const notice = await beginning.finally(() => void tellTaken(tasks))
    if (notice === undefined) return await untilRunEnds(sessionId)
    chat.reply = undefined
    if (notice) tell(reply, notice)
  } catch (error) {
    chat.reply = undefined
    console.error('[PluginAutoReply] Failed:', error)
    if (!signal.aborted) tell(reply, FAILED)
  }
}

/**
 * Sends a notice to the chat without waiting for its arrival: while the platform is away, that would keep a place from all
 * other chats.
 */
function tell(reply: Reply, notice: string): void {
  reply.finish(notice).catch((error) => console.error('[PluginAutoReply] A notice did not arrive:', error))
}

export async function loadConversation(sessionId: string): Promise<void> {
  const { sessions, loadSessionRow, loadSessionMessages } = useChatStore.getState()
  if (!sessions.some(({ id }) => id === sessionId)) await loadSessionRow(sessionId)
  await loadSessionMessages(sessionId, true)
}

/** Does not say what has failed: that is in the log, where the bot's owner finds it. */
const FAILED = '❌ 回复失败，请稍后重试。\nThe answer has failed. Please try again later.'

/**
 * Takes all tasks that wait. The request to write the bot's `AGENTS.md` comes alone: nobody else's words belong beside it.
 */
function takeTasks(chat: Chat): PluginSessionTask[] {
  const at = chat.waiting.findIndex(({ isInit }) => isInit)
  return chat.waiting.splice(0, at < 0 ? chat.waiting.length : Math.max(at, 1))
}

/** The messages of an answer that was cut off with the application. They have not reached the chat. */
function listUndelivered(sessionId: string): string[] {
  const messages = useChatStore
    .getState()
    .getSessionMessages(sessionId)
    .filter(({ source }) => source === 'bot')
  return messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1).map(({ id }) => id)
}

/**
 * Called after each round of a run. What the chat or the bot's owner has written meanwhile comes first, and the answer then
 * goes on from here.
 */
export function noteRound(sessionId: string): void {
  const { reply, waiting } = getChat(sessionId)
  if (!reply || reply.isInit || waiting[0]?.isInit) return
  // The owner's message comes first. Without a reason, the owner's agent is not told to finish what the chat has asked for.
  if (getPendingSessionMessages(sessionId).length) goOnLater(sessionId, reply)
  else if (waiting.length) goOnLater(sessionId, reply, 'message')
}

/** Notes the message into which a run writes. Each run has one of its own, and another one behind each summary. */
export function noteAnswer(sessionId: string): void {
  const { [sessionId]: answerId } = useChatStore.getState().streamingMessages
  if (answerId) chats.get(sessionId)?.reply?.answerIds.add(answerId)
}

/** Shows the answer in the chat while the run writes it, and answers how it is delivered. */
export function followAnswer({ sessionId, signal }: Run): () => void {
  const chat = getChat(sessionId)
  // A team that reports, and an owner who has a question answered again, begin a run without a message from the chat.
  const session = findSession(useChatStore.getState(), sessionId)
  chat.reply ??= openReply({
    sessionId,
    isGroup: false,
    pluginId: session?.pluginId ?? '',
    chatId: session ? getPluginChatId(session) : '',
    answerIds: new Set(),
  })
  const { reply } = chat
  noteAnswer(sessionId)
  const read = () => findAnswers(sessionId, reply.answerIds)
  const timer = setInterval(() => {
    const answers = read()
    if (!answers.some(mayBeThought)) reply.show(readTexts(answers))
  }, BETWEEN_UPDATES_MS)
  const limit = setTimeout(() => stopRun(sessionId), LONGEST_ANSWER_MS)
  return () => {
    clearInterval(timer)
    clearTimeout(limit)
    if (reply.over.signal.aborted) return
    if (reply.isUnfinished) return void work(sessionId, chat)
    Object.assign(chat, { reply: undefined, begunAnewAt: undefined })
    forget(sessionId, chat)
    const answers = read()
    const text = readWhole(answers, { isInterrupted: signal.aborted, isGroup: reply.isGroup })
    void deliverAnswer(reply, text, { sessionId, id: answers.at(-1)?.id })
  }
}

/**
 * Some servers on the user's own machine tell only at the end of a thought that it was one. So a text from there shows as a
 * whole, unless its thought came before it: what a model thinks of somebody is not for the chat, even for a moment.
 */
function mayBeThought(answer: UnifiedMessage): boolean {
  const provider = useProviderStore.getState().providers.find(({ id }) => id === answer.providerId)
  const [last, before] = blocksOf(answer).toReversed()
  const isBehindThought = last !== undefined && (last.type !== 'text' || before?.type === 'thinking')
  return isOnOwnNetwork(provider?.baseUrl) && !isBehindThought
}

/** Ends the answers in one conversation, or all those of the bot. Settles once what was written of them is stored. */
export async function stopChats({ pluginId, sessionId, byChat }: StoppedAnswers): Promise<void> {
  const { sessions, whenStored } = useChatStore.getState()
  const isWorkOver = sessionId ? undefined : endWorkOfChats(pluginId)
  const ids = sessionId
    ? [sessionId]
    : sessions.filter((session) => session.pluginId === pluginId).map(({ id }) => id)
  const stopped = ids.filter((id) => id === sessionId || chats.has(id) || hasTeammatesAtWork(id))
  for (const id of stopped) {
    const chat = getChat(id)
    chat.reply?.over.abort()
    // Messages without an answer stay in the conversation, unless it is cleared or deleted.
    if (!sessionId) leaveUnanswered(id, chat.waiting)
    Object.assign(chat, { waiting: [], reply: undefined, begunAnewAt: undefined })
    noteWaiting(id, chat)
    abortAllTeammates(id)
    // The run of the bot's owner goes on, unless it is the owner who clears or deletes the conversation.
    if ((sessionId && !byChat) || isAnsweringChat(id)) abortSession(id)
    forget(id, chat)
  }
  await Promise.all([isWorkOver, ...stopped.map(whenStored)])
}

/** Called when a right was withdrawn. What was begun with it ends, and the answers go on without it. */
export function beginAnew(pluginId: string): void {
  void endWorkOfChats(pluginId)
  for (const { id } of useChatStore.getState().sessions.filter((session) => session.pluginId === pluginId)) {
    const reply = chats.get(id)?.reply
    abortAllTeammates(id)
    if (reply && isAnsweringChat(id)) goOnLater(id, reply)
  }
}
