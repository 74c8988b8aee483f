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
  /** Written since the last run began, the oldest first. */
  waiting: PluginSessionTask[]
  isAtWork: boolean
  /** What the run under way writes, or the next one goes on with. */
  reply?: Reply | undefined
  lastHeardAt: number
  /** Since somebody went on writing; from then on the answer waits for him. */
  begunAnewAt?: number | undefined
}

/** Whoever is silent for so long has said what he wants. */
const PAUSE_MS = 1500
/** And whoever writes without a pause gets an answer in between. */
const LONGEST_PAUSE_MS = 8000
/** An answer keeps one of the places. */
const LONGEST_ANSWER_MS = 15 * 60_000
/** Platforms count the changes of a message, and nobody reads faster. */
const BETWEEN_UPDATES_MS = 600

/** By the conversation. */
const chats = new Map<string, Chat>()

function getChat(sessionId: string): Chat {
  const chat = chats.get(sessionId) ?? { waiting: [], isAtWork: false, lastHeardAt: 0 }
  chats.set(sessionId, chat)
  return chat
}

/** The host repeats what waits here when it has lost the page, and that may have been for a moment only. */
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

/** Its owner sees that somebody waits, such as for the end of his own work there. */
const noteWaiting = (sessionId: string, { waiting }: Chat) =>
  usePluginStore.getState().noteWaiting(sessionId, waiting.length)

/** Until the answer may begin, for somebody who goes on writing; undefined for everybody else. */
function leftOfPause({ begunAnewAt, lastHeardAt }: Chat): number | undefined {
  if (begunAnewAt === undefined) return undefined
  const end = Math.min(lastHeardAt + PAUSE_MS, begunAnewAt + LONGEST_PAUSE_MS)
  return Math.max(end - performance.now(), 0)
}

async function untilPause(chat: Chat): Promise<void> {
  for (let left = leftOfPause(chat); left; left = leftOfPause(chat)) await sleep(left)
}

/** The run ends here, and the next one goes on with its answer. */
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

/** Where the platform tells nobody's id, and where only an answer goes on, the chat stands for whoever writes there. */
const listPeople = (sessionId: string, { waiting }: Chat): string[] =>
  waiting.length
    ? waiting.map(({ pluginType, senderId }) => (senderId ? `${pluginType} ${senderId}` : sessionId))
    : [sessionId]

function forget(sessionId: string, { isAtWork, reply }: Chat): void {
  if (!isAtWork && !reply) chats.delete(sessionId)
}

/** What its owner has written in the window comes first. */
async function untilOwnerRests(sessionId: string): Promise<void> {
  while (true) {
    if (hasActiveSessionRun(sessionId)) await untilRunEnds(sessionId)
    if (!getPendingSessionMessages(sessionId).length) return
    await dispatchNextQueuedMessage(sessionId).catch((error) => console.error('[PluginAutoReply]', error))
    // It could not be sent, and its owner may be away.
    if (!hasActiveSessionRun(sessionId)) return
  }
}

const untilRunEnds = (sessionId: string) =>
  new Promise<void>((resolve) => whenSessionRests(sessionId, () => resolve()))

async function answer(sessionId: string, chat: Chat): Promise<void> {
  // What stands there already is no part of the answer, and a command of the chat may just have changed it.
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
    // Its owner was quicker.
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

/** Nobody waits for it here: while the platform is away, that would keep a place from all the others. */
function tell(reply: Reply, notice: string): void {
  reply.finish(notice).catch((error) => console.error('[PluginAutoReply] A notice did not arrive:', error))
}

export async function loadConversation(sessionId: string): Promise<void> {
  const { sessions, loadSessionRow, loadSessionMessages } = useChatStore.getState()
  if (!sessions.some(({ id }) => id === sessionId)) await loadSessionRow(sessionId)
  await loadSessionMessages(sessionId, true)
}

/** What it was, its owner finds in the log. */
const FAILED = '❌ 回复失败，请稍后重试。\nThe answer has failed. Please try again later.'

/** All that wait, but for the request to write the bot's `AGENTS.md`: nobody else's words belong beside it. */
function takeTasks(chat: Chat): PluginSessionTask[] {
  const at = chat.waiting.findIndex(({ isInit }) => isInit)
  return chat.waiting.splice(0, at < 0 ? chat.waiting.length : Math.max(at, 1))
}

/** What came of an answer that was cut off with the application has not reached the chat. */
function listUndelivered(sessionId: string): string[] {
  const messages = useChatStore
    .getState()
    .getSessionMessages(sessionId)
    .filter(({ source }) => source === 'bot')
  return messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1).map(({ id }) => id)
}

/** What was written meanwhile comes first, in the chat or by its owner. The answer then goes on from here. */
export function noteRound(sessionId: string): void {
  const { reply, waiting } = getChat(sessionId)
  if (!reply || reply.isInit || waiting[0]?.isInit) return
  // The owner's comes first, and his agent is not to go on with what the chat has asked for.
  if (getPendingSessionMessages(sessionId).length) goOnLater(sessionId, reply)
  else if (waiting.length) goOnLater(sessionId, reply, 'message')
}

/** Each run writes into a message of its own, and into another one behind each summary. */
export function noteAnswer(sessionId: string): void {
  const { [sessionId]: answerId } = useChatStore.getState().streamingMessages
  if (answerId) chats.get(sessionId)?.reply?.answerIds.add(answerId)
}

/** Shows the answer in the chat while the run writes it, and answers how it is delivered. */
export function followAnswer({ sessionId, signal }: Run): () => void {
  const chat = getChat(sessionId)
  // Reports of a team, and an owner who has a question answered again, come without a message.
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

/** Of one conversation, or all that the bot answers. Settles once what they have left is stored. */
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
    // A conversation that is cleared or deleted keeps nothing.
    if (!sessionId) leaveUnanswered(id, chat.waiting)
    Object.assign(chat, { waiting: [], reply: undefined, begunAnewAt: undefined })
    noteWaiting(id, chat)
    abortAllTeammates(id)
    // What its owner has asked in the window goes on, but where he clears or deletes the conversation himself.
    if ((sessionId && !byChat) || isAnsweringChat(id)) abortSession(id)
    forget(id, chat)
  }
  await Promise.all([isWorkOver, ...stopped.map(whenStored)])
}

/** What was begun with a right that is gone ends. The answers go on without it. */
export function beginAnew(pluginId: string): void {
  void endWorkOfChats(pluginId)
  for (const { id } of useChatStore.getState().sessions.filter((session) => session.pluginId === pluginId)) {
    const reply = chats.get(id)?.reply
    abortAllTeammates(id)
    if (reply && isAnsweringChat(id)) goOnLater(id, reply)
  }
}
