/**
 * The road of every message that starts a turn: from the composer, the queue, a plan or a team. First come all the
 * checks that can refuse it, then the transcript changes and the run begins, without a pause in between.
 */
import { nanoid } from 'nanoid'
import { blocksOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { drawCalmly } from '../../stores/calm-store.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { workInChat } from '../bots/caller.ts'
import { runAgent } from './agent-run.ts'
import {
  enqueuePendingSessionMessage,
  getPendingSessionMessages,
  type ImageAttachment,
  replaceSessionPendingMessages,
} from './pending-messages.ts'
import { seeBeside } from './prompt/written-beside.ts'
import type { Removal } from './removal.ts'
import { replaceOnceBegun } from './replaced-messages.ts'
import { getRunSteps } from './run-steps.ts'
import { endRun, hasActiveSessionRun, type Run, startRun } from './runs.ts'
import { nameBesideAnswer } from './session-title.ts'
import { answersChat, findSide } from './side.ts'
import { prepareTurn, type Turn } from './turn.ts'
import { toUserMessage } from './user-message.ts'

/** Conversations whose user has written and is still being checked: the second half of a double click is not another message. */
const checking = new Set<string>()

/**
 * Answers when the message stands in the conversation or in its queue. False: nothing was sent, the user knows why,
 * and the text is still the composer's. Without a session it goes to the one on screen.
 * `isWanted` is asked once all checks are done, which can take as long as a sign-in.
 */
export async function sendMessage(
  text: string,
  images: ImageAttachment[] = [],
  source?: UnifiedMessage['source'],
  targetSessionId?: string,
  isWanted = () => true,
): Promise<boolean> {
  const askedIn = targetSessionId ?? useChatStore.getState().activeSessionId
  if (!askedIn) return false
  if (!source && checking.has(askedIn)) return false
  if (!source) checking.add(askedIn)
  try {
    noteUser(askedIn, source)
    const beside = source ? undefined : seeBeside(askedIn)
    const turn = await prepareTurn(askedIn)
    if (!turn || !isWanted()) return false
    const { id } = turn.session
    const message = { text, images, beside, ...(source && { source }) }
    const isWorking = hasActiveSessionRun(id)
    if (isWorking || getPendingSessionMessages(id).length) {
      enqueuePendingSessionMessage(id, message)
      // Earlier messages that could not be sent, such as without a key, come first. Left waiting, they would cut short the
      // run that answers this one.
      if (!isWorking) void dispatchNextQueuedMessage(id)
    } else drawCalmly(() => beginTurn(turn, toUserMessage(message)))
    return true
  } finally {
    if (!source) checking.delete(askedIn)
  }
}

/**
 * Without a question the model answers what stands in the conversation. The `replaced` messages go once the answer begins.
 */
export function beginTurn(
  { session, config, asked }: Turn,
  question?: UnifiedMessage,
  replaced?: Removal,
): void {
  const { id: sessionId } = session
  const store = useChatStore.getState()
  const answered = question ?? store.getSessionMessages(sessionId).findLast(isQuestion)
  const side = asked ? 'chat' : findSide(session, answered)
  const work = side === 'chat' ? workInChat(session, asked) : { session, side }
  const run = startRunBeforeQueue(sessionId)
  store.answerOpenCalls(sessionId)
  const answerId = nanoid()
  if (replaced) replaceOnceBegun(work, answerId, replaced)
  if (question) store.addMessage(sessionId, question)
  store.addMessage(sessionId, {
    id: answerId,
    role: 'assistant',
    content: '',
    createdAt: Date.now(),
    state: 'open',
    ...(answersChat(work) && { source: 'bot' as const }),
    modelId: config.model,
    ...(config.providerId && { providerId: config.providerId }),
  })
  store.setStreamingMessageId(sessionId, answerId)

  void runAgent(run, answerId, work, config).finally(() => endRun(run))
  nameBesideAnswer(run, answerId, config)
}

/** What the user writes while the run goes on is sent when it has ended. */
export function startRunBeforeQueue(sessionId: string): Run {
  const run = startRun(sessionId)
  run.whenEnded(() => void setTimeout(() => dispatchNextQueuedMessage(sessionId)))
  return run
}

/** The oldest message that waits becomes the next turn. It leaves the queue only when nothing can refuse it. */
export async function dispatchNextQueuedMessage(sessionId: string): Promise<void> {
  if (!getPendingSessionMessages(sessionId).length) return
  const turn = await prepareTurn(sessionId)
  const [next, ...others] = getPendingSessionMessages(sessionId)
  if (!turn || !next || hasActiveSessionRun(sessionId)) return
  const source = next.source ?? 'queued'
  noteUser(sessionId, source)
  replaceSessionPendingMessages(sessionId, others)
  const answer = turn.session.messages.findLast(({ role }) => role === 'assistant')
  const hasInterrupted =
    answer && blocksOf(answer).some((block) => block.type === 'cut_off' && block.reason === 'message')
  beginTurn(turn, toUserMessage({ ...next, source, hasInterrupted }))
}

/** Called when the user has written or has a question answered again: what a stop has paused goes on. */
export function noteUser(sessionId: string, source?: UnifiedMessage['source']): void {
  if (source !== 'team') for (const step of getRunSteps()) step.userWrote?.(sessionId)
}
