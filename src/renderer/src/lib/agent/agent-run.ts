/** The answer of an agent to what was asked last, from its briefing to its end. */
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { findApprovalNeed } from '../../stores/agent/approval-need.ts'
import { toolCallsOf } from '../../stores/agent/session-tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { findAddress } from '../../stores/ssh-store.ts'
import { holdsChat } from '../bots/holds-chat.ts'
import { showIn } from '../tools/show-in.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { runAgentLoop } from './agent-loop.ts'
import { briefForTalk, briefForWork } from './briefing.ts'
import { limitsOf } from './compression/context-compression.ts'
import { allowNotices, tellEnding } from './desktop-notice.ts'
import { keepReminder } from './keep-reminder.ts'
import { getPendingSessionMessages } from './pending-messages.ts'
import { createRunRecorder } from './run-recorder.ts'
import { type AgentRun, getRunSteps, joinSteps } from './run-steps.ts'
import { type Run, stopRun } from './runs.ts'
import { answersChat, type Work } from './side.ts'
import type { ApproveToolCall } from './types.ts'

/** Ends when the model has no more to do, cannot go on, or was stopped. Never fails: the user is told. */
export async function runAgent(
  started: Run,
  answerId: string,
  work: Work,
  config: ProviderConfig,
): Promise<void> {
  const { sessionId, signal } = started
  const isForChat = answersChat(work)
  const onlyTalks = work.session.mode === 'chat'
  const recorder = createRunRecorder(started, answerId, config, {
    summarySource: isForChat ? 'chat_summary' : 'summary',
    // In a group not every message is meant for the bot.
    mayBeSilent: isForChat && work.asked?.chatType === 'group',
  })
  const run: AgentRun = { ...started, ...work, addUsage: recorder.addUsage }
  // An answer without tools begins no task: a team may still be at work on the last one.
  if (!onlyTalks) beginTask(run)
  try {
    for (const { follow } of getRunSteps()) if (follow) run.whenEnded(follow(run))
    const serverAddress = await findAddress(run.session.sshConnectionId)
    const briefing = await (onlyTalks ? briefForTalk : briefForWork)(run, answerId)
    if (!briefing) return
    const { systemPrompt, messages, remind, ...offered } = briefing
    keepReminder(run, messages)
    const provider = { ...config, systemPrompt }
    const limits = limitsOf(provider, messages)
    const loop = {
      ...offered,
      provider,
      signal,
      contextCompression: limits && { ...limits, remind },
      ...joinSteps(({ limit }) => limit?.(run)),
    }
    const context = { ...contextOf(run), serverAddress, ...joinSteps(({ addContext }) => addContext?.(run)) }
    for await (const event of runAgentLoop(messages, loop, context, answerCalls(run))) {
      if (signal.aborted) return
      recorder.record(event)
      for (const { hear } of getRunSteps()) hear?.(event, run)
      // A message that the user wrote meanwhile ends the run, as it comes before anything else that the model had in mind.
      // In a bot's chat, `lib/bots/chats.ts` sees to such messages.
      if (event.type === 'iteration_end' && !isForChat && getPendingSessionMessages(sessionId).length)
        stopRun(sessionId, 'message')
    }
  } catch (error) {
    recorder.fail('Agent failed', error)
  }
}

/** Forgets the calls and approvals of the last task. When this one ends, a user who is elsewhere is told. */
function beginTask(run: AgentRun): void {
  const { sessionId } = run
  useAgentStore.getState().clearToolCalls(sessionId)
  if (answersChat(run)) return
  allowNotices()
  run.whenEnded(() => tellEnding(sessionId))
}

function contextOf({ session, signal }: AgentRun): ToolContext {
  const { id: sessionId, workingFolder, sshConnectionId } = session
  const showBeside = (show: () => void) => showIn(sessionId, show)
  const reading = {
    noteChat: () => useChatStore.getState().noteChat(sessionId),
    holdsChat: () => holdsChat(sessionId),
  }
  return { sessionId, workingFolder, sshConnectionId, signal, ipc: ipcClient, showBeside, ...reading }
}

/** Allows a call if the user's settings or his earlier answers do, and asks him otherwise. */
function answerCalls(run: AgentRun): ApproveToolCall {
  return async (toolCall, signal) => {
    const { sessionId } = run
    const requiresApproval = findApprovalNeed(toolCall, {
      ...toolCallsOf(useAgentStore.getState(), sessionId),
      autoApprove: useSettingsStore.getState().autoApprove,
      holdsChat: holdsChat(sessionId),
    })
    if (!requiresApproval) return true
    return useAgentStore.getState().requestApproval(sessionId, { ...toolCall, requiresApproval }, signal)
  }
}
