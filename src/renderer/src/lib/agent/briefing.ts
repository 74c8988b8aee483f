/** What the model of a run is told and offered before it begins. */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'
import { ON_STRANGERS } from '../bots/describe-chat.ts'
import { beginsAtHome, resolveToolPath } from '../tools/tool-paths.ts'
import { describePinnedPlan } from './plans/pinned-plan.ts'
import { isPlanning } from './plans/plan-mode.ts'
import { buildDynamicContext, injectDynamicContext, tellPlainChat } from './prompt/dynamic-context.ts'
import { loadGlobalMemorySnapshot } from './prompt/memory-files.ts'
import { buildChatPrompt, buildSystemPrompt } from './prompt/system-prompt.ts'
import { composeUserRules } from './prompt/user-rules.ts'
import { loadPlace } from './prompt/working-place.ts'
import { listReplacedTasks, readConversation } from './replaced-messages.ts'
import { type AgentRun, getRunSteps, joinSteps, type RunStep } from './run-steps.ts'
import { answersChat } from './side.ts'
import { toolRegistry } from './tool-registry.ts'
import type { AgentLoopConfig, ContextLimits } from './types.ts'

/**
 * `runAgent` takes out the prompt, the messages and `remind`, and spreads whatever is left into
 * the loop's configuration. A field added here therefore ends up there too.
 */
interface Briefing extends Pick<AgentLoopConfig, 'tools' | 'refuseCall'>, Pick<ContextLimits, 'remind'> {
  systemPrompt: string
  messages: UnifiedMessage[]
}

/**
 * In the mode "Chat", an agent has no tools, and hears nothing of the machine that it runs on. The global memory is the
 * user's own, and not for the people of a bot's chat.
 */
export async function briefForTalk(run: AgentRun, answerId: string): Promise<Briefing | undefined> {
  const { content } = answersChat(run) ? {} : await loadGlobalMemorySnapshot()
  if (run.signal.aborted) return undefined
  const prompt = buildChatPrompt(useSettingsStore.getState().systemPrompt, content)
  // The note on strangers depends on the session's `pluginId`, the memory on whom this run
  // answers. A run in a bot's conversation that does not answer the chat thus gets both.
  return {
    systemPrompt: run.session.pluginId === undefined ? prompt : `${prompt}\n\n${ON_STRANGERS}`,
    tools: [],
    messages: tellPlainChat(selectMessages(run, answerId)),
  }
}

function selectMessages(run: AgentRun, answerId: string): UnifiedMessage[] {
  // Each step receives what the step before it returned, so their order counts. A step that
  // returns undefined leaves the list as it is.
  const select = (messages: UnifiedMessage[], step: RunStep) =>
    step.selectMessages?.(messages, run) ?? messages
  return getRunSteps().reduce(select, readConversation(run.sessionId, answerId))
}

/** The briefing of a run with tools. Undefined when the run was stopped meanwhile. */
export async function briefForWork(run: AgentRun, answerId: string): Promise<Briefing | undefined> {
  const { sessionId, signal } = run
  // The tools come first, as the system prompt is built from them.
  const tools = await collectTools(run)
  const systemPrompt = await describeRun(run, tools)
  if (signal.aborted) return undefined
  // From here on nothing is awaited, so the conversation and `goneTasks` are read at the same
  // moment, after the slow loading.
  const conversation = selectMessages(run, answerId)
  const goneTasks = listReplacedTasks(sessionId, answerId)
  const isForChat = answersChat(run)
  return {
    systemPrompt,
    tools,
    messages: injectDynamicContext(conversation, { sessionId, isForChat, goneTasks }),
    // Called only when the loop needs it, so plan and context are described as they are by then,
    // not as they were at the start.
    remind: () => [
      ...(isForChat ? [] : describePinnedPlan(sessionId)),
      buildDynamicContext({ sessionId, isForChat }),
    ],
    // `prepareCalls` asks this for each call, so a step may change its mind during the run. The
    // first refusal in the order of the steps counts; undefined means that none objects.
    refuseCall: (name) =>
      getRunSteps()
        .map((step) => step.refuseCall?.(name, run))
        .find((refusal) => refusal !== undefined),
  }
}

async function collectTools(run: AgentRun): Promise<ToolDefinition[]> {
  await toolRegistry.whenComplete()
  // One after the other, and all of them before the first `selectTools`, which may thus rely on
  // what any step has prepared.
  for (const step of getRunSteps()) await step.prepare?.(run)
  const select = (tools: ToolDefinition[], { selectTools }: RunStep) => selectTools?.(tools, run) ?? tools
  return getRunSteps().reduce(select, toolRegistry.getDefinitions())
}

async function describeRun(run: AgentRun, toolDefs: ToolDefinition[]): Promise<string> {
  const { system, agentsMemory, globalMemory } = await loadPlace(run)
  // May put a new object in `run.session`, so the session is read from the run only afterwards.
  // Read earlier, it would still name the folder as typed.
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

/**
 * Earlier versions stored a working folder as it was typed, such as "~/app". Its whole path is known only after `loadPlace`.
 */
function nameWholeFolder(run: AgentRun): void {
  const { id, workingFolder, sshConnectionId } = run.session
  if (!workingFolder || !beginsAtHome(workingFolder)) return
  const whole = resolveToolPath(workingFolder, { sshConnectionId })
  if (whole === workingFolder) return
  useChatStore.getState().setWorkingFolder(id, whole)
  // The store keeps the whole path for later runs, but this run holds its own session and needs it
  // as well: `runAgent` builds the tools' context from it after the briefing. With the home
  // `/home/ann`, "~/app" becomes "/home/ann/app" in both.
  run.session = { ...run.session, workingFolder: whole }
}
