/** A turn in which the model works with tools: gathers what it is told and offered, then lets it work. */

import type { CallFailure, UnifiedMessage } from '../../base/api/messages.ts'
import type { ProviderConfig, ToolDefinition } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { findApprovalNeed } from '../../stores/agent/approval-need.ts'
import { toolCallsOf } from '../../stores/agent/session-tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'
import { holdsChat } from '../bots/holds-chat.ts'
import { showIn } from '../tools/show-in.ts'
import { beginsAtHome, resolveToolPath } from '../tools/tool-paths.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { runAgentLoop } from './agent-loop.ts'
import { limitsOf } from './compression/context-compression.ts'
import { allowNotices, tellEnding } from './desktop-notice.ts'
import { keepReminder } from './keep-reminder.ts'
import { getPendingSessionMessages } from './pending-messages.ts'
import { describePinnedPlan } from './plans/pinned-plan.ts'
import { isPlanning } from './plans/plan-mode.ts'
import { buildDynamicContext, injectDynamicContext } from './prompt/dynamic-context.ts'
import { buildSystemPrompt } from './prompt/system-prompt.ts'
import { composeUserRules } from './prompt/user-rules.ts'
import { loadPlace } from './prompt/working-place.ts'
import { listReplacedTasks, readConversation } from './replaced-messages.ts'
import { createRunRecorder } from './run-recorder.ts'
import { type AgentRun, answerBySteps, getRunSteps, joinSteps, type RunStep } from './run-steps.ts'
import { type Run, stopRun } from './runs.ts'
import { answersChat, type Work } from './side.ts'
import { toolRegistry } from './tool-registry.ts'
import type { ApproveToolCall } from './types.ts'

/** Ends when the model has no more to do, cannot go on, or was stopped. Never fails: the user is told. */
export async function runAgent(
  started: Run,
  answerId: string,
  work: Work,
  config: ProviderConfig,
): Promise<void> {
  const { session, asked } = work
  const { signal } = started
  const isForChat = answersChat(work)
  const recorder = createRunRecorder(started, answerId, config, {
    summarySource: isForChat ? 'chat_summary' : 'summary',
    // In a group not everything is meant for the bot.
    mayBeSilent: isForChat && asked?.chatType === 'group',
  })
  const run: AgentRun = { ...started, ...work, addUsage: recorder.addUsage }
  const question = useChatStore.getState().getSessionMessages(session.id).findLast(isQuestion)
  useAgentStore.getState().clearToolCalls(session.id, question?.source === 'team')
  if (!isForChat) {
    allowNotices()
    run.whenEnded(() => tellEnding(session.id))
  }
  try {
    for (const { follow } of getRunSteps()) if (follow) run.whenEnded(follow(run))
    const tools = await collectTools(run)
    const provider = { ...config, systemPrompt: await describeRun(run, tools) }
    if (signal.aborted) return

    const select = (messages: UnifiedMessage[], step: RunStep) =>
      step.selectMessages?.(messages, run) ?? messages
    const conversation = getRunSteps().reduce(select, readConversation(session.id, answerId))
    const goneTasks = listReplacedTasks(session.id, answerId)
    const messages = injectDynamicContext(conversation, { sessionId: session.id, isForChat, goneTasks })
    keepReminder(session.id, messages)
    const limits = limitsOf(provider, messages)
    const remind = () => [
      ...(isForChat ? [] : describePinnedPlan(session.id)),
      buildDynamicContext({ sessionId: session.id, isForChat }),
    ]
    const loop = {
      provider,
      tools,
      refuseCall: (name: string) => refuseCall(name, run),
      signal,
      contextCompression: limits && { ...limits, remind },
      ...joinSteps(({ limit }) => limit?.(run)),
    }
    const context = { ...contextOf(run), ...joinSteps(({ addContext }) => addContext?.(run)) }
    for await (const event of runAgentLoop(messages, loop, context, answerCalls(run))) {
      if (signal.aborted) return
      recorder.record(event)
      for (const { hear } of getRunSteps()) hear?.(event, run)
      // What the user has written meanwhile comes before anything else that the model had in mind. A bot's chat sees to it.
      if (event.type === 'iteration_end' && !isForChat && getPendingSessionMessages(session.id).length)
        stopRun(session.id, 'message')
    }
  } catch (error) {
    recorder.fail('Agent failed', error)
  }
}

async function collectTools(run: AgentRun): Promise<ToolDefinition[]> {
  await toolRegistry.whenComplete()
  for (const step of getRunSteps()) await step.prepare?.(run)
  const select = (tools: ToolDefinition[], { selectTools }: RunStep) => selectTools?.(tools, run) ?? tools
  return getRunSteps().reduce(select, toolRegistry.getDefinitions())
}

const refuseCall = (name: string, run: AgentRun): CallFailure | undefined =>
  getRunSteps()
    .map((step) => step.refuseCall?.(name, run))
    .find((refusal) => refusal !== undefined)

async function describeRun(run: AgentRun, toolDefs: ToolDefinition[]): Promise<string> {
  const { system, agentsMemory, globalMemory } = await loadPlace(run)
  nameWholeFolder(run)
  const { session } = run
  return buildSystemPrompt({
    mode: session.mode,
    workingFolder: session.workingFolder,
    system,
    userSystemPrompt: composeUserRules(run, toolDefs),
    toolDefs,
    language: useSettingsStore.getState().language,
    planMode: isPlanning(run),
    hasActiveTeam: useTeamStore.getState().getSessionTeam(session.id) !== null,
    agentsMemory,
    globalMemory: globalMemory.content,
    globalMemoryPath: globalMemory.path,
    ...joinSteps(({ describe }) => describe?.(run)),
  })
}

/** Earlier versions kept "~/app" as it was typed. Where that is, is known once the place has been looked at. */
function nameWholeFolder(run: AgentRun): void {
  const { id, workingFolder, sshConnectionId } = run.session
  if (!workingFolder || !beginsAtHome(workingFolder)) return
  const whole = resolveToolPath(workingFolder, { sshConnectionId })
  if (whole === workingFolder) return
  useChatStore.getState().setWorkingFolder(id, whole)
  run.session = { ...run.session, workingFolder: whole }
}

function contextOf({ session, signal }: AgentRun): ToolContext {
  const { id: sessionId, workingFolder, sshConnectionId } = session
  const showBeside = (show: () => void) => showIn(sessionId, show)
  return { sessionId, workingFolder, sshConnectionId, signal, ipc: ipcClient, showBeside }
}

/** Where no step answers, only the user allows a call. */
function answerCalls(run: AgentRun): ApproveToolCall {
  return async (toolCall, signal) => {
    const answer = answerBySteps(toolCall, run)
    if (answer !== undefined) return answer
    const { sessionId, session } = run
    const requiresApproval = findApprovalNeed(toolCall, {
      ...toolCallsOf(useAgentStore.getState(), sessionId),
      autoApprove: useSettingsStore.getState().autoApprove,
      holdsChat: holdsChat(session),
      hasWritten: getPendingSessionMessages(sessionId).some(({ source }) => !source),
    })
    if (!requiresApproval) return true
    return useAgentStore.getState().requestApproval(sessionId, { ...toolCall, requiresApproval }, signal)
  }
}
