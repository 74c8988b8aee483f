/** The work of one teammate: its agent loop, which shows its progress in the team and ends with its one task. */
import { nanoid } from 'nanoid'
import type { TokenUsage } from '../../../base/api/messages.ts'
import type { ToolDefinition } from '../../../base/api/provider.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import type { TeamMember } from '../../../stores/team/teams.ts'
import { withoutOwnTags } from '../../bots/outside-text.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { askForHelper } from '../delegated-calls.ts'
import { describeSurroundings } from '../prompt/helper-surroundings.ts'
import { subAgentEvents } from '../sub-agents/events.ts'
import { toolRegistry } from '../tool-registry.ts'
import { requireTurnModel } from '../turn-model.ts'
import type { LoopEndReason } from '../types.ts'
import { mergeUsage, usageOf } from '../usage.ts'
import { workUnseen } from '../work-unseen.ts'
import { teamEvents } from './events.ts'
import type { Inbox } from './inbox.ts'
import { createStreamedText } from './progress.ts'
import { findTask, getTeam } from './tasks.ts'
import { buildTeammateSystemPrompt } from './teammate-prompt.ts'

export interface Assignment {
  member: Pick<TeamMember, 'id' | 'name' | 'model'>
  /** The first message that the teammate reads. */
  prompt: string
  /** What the lead has said beyond the task; empty for a teammate that takes up a task by itself. */
  leadsWords: string
  taskId: string | null
  inbox: Inbox
  signal: AbortSignal
}

export interface WorkDone {
  reason: LoopEndReason | 'shutdown'
  iterations: number
  toolCalls: number
  hasCompletedTask: boolean
  /** All that the teammate has said. */
  output: string
  /** What kept the teammate from going on. */
  error?: string | undefined
}

/** Works in the same place as the run that called for help. Fails when no model can be reached. */
export async function workOnAssignment(toolContext: ToolContext, assignment: Assignment): Promise<WorkDone> {
  const { sessionId, caller } = toolContext
  const { member, prompt, taskId, inbox, signal } = assignment
  const session = findSession(useChatStore.getState(), sessionId ?? null)
  const wish = member.model === 'default' ? {} : { modelId: member.model }
  const { config } = await requireTurnModel(session, wish)

  const update = (patch: Partial<TeamMember>) =>
    teamEvents.emit({ type: 'team_member_update', sessionId, memberId: member.id, patch })
  const text = createStreamedText((streamingText) => update({ streamingText }))
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  const addUsage = (added: TokenUsage) => {
    usage = mergeUsage(usage, added)
    update({ usage })
  }
  const forgetSubAgents = subAgentEvents.on((event) => {
    if (event.type === 'sub_agent_end' && event.memberId === member.id) addUsage(event.result.usage)
  })
  const hasCompletedTask = () => findTask(sessionId, taskId)?.status === 'completed'
  let isShutDown = false

  update({ status: 'working', iteration: 0 })
  const context: ToolContext = {
    ...toolContext,
    teammate: { id: member.id, name: member.name },
    subAgent: undefined,
    signal,
  }
  const work = await workUnseen({
    messages: [{ id: nanoid(), role: 'user', content: withoutOwnTags(prompt), createdAt: Date.now() }],
    config: {
      provider: { ...config, systemPrompt: await brief(toolContext, assignment) },
      tools: selectTools(toolContext),
      signal,
      messageQueue: inbox,
      isOver() {
        isShutDown = inbox.isAskedToStop()
        return isShutDown || hasCompletedTask()
      },
    },
    context,
    approve: askForHelper(member.name, caller?.approve),
    hear(event, listCalls) {
      if (event.type === 'tool_call_start' || event.type === 'tool_call_result') {
        text.flush()
        update({ toolCalls: listCalls() })
      } else if (event.type === 'iteration_start') {
        text.clear()
        update({ iteration: event.iteration, status: 'working', streamingText: '' })
      } else if (event.type === 'attempt_failed') {
        text.clear()
        update({ streamingText: '' })
      } else if (event.type === 'text_delta') text.say(event.text)
      const used = usageOf(event)
      if (used) addUsage(used)
    },
  })
  forgetSubAgents()
  text.flush()
  const { reason, iterations, output, error } = work
  const isDone = reason === 'completed' && !isShutDown
  if (isDone && taskId && findTask(sessionId, taskId) && !hasCompletedTask())
    teamEvents.emit({ type: 'team_task_update', sessionId, taskId, patch: { status: 'completed' } })
  return {
    reason: isShutDown ? 'shutdown' : reason,
    iterations,
    toolCalls: work.toolCalls.length,
    hasCompletedTask: hasCompletedTask(),
    output,
    error,
  }
}

/** Leaves out the application's own tags: the lead may have its words, and the tasks of the board, from a file or a chat. */
async function brief(toolContext: ToolContext, { member, leadsWords, taskId }: Assignment): Promise<string> {
  const { sessionId } = toolContext
  const briefing = buildTeammateSystemPrompt({
    name: member.name,
    teamName: getTeam(sessionId)?.name ?? 'team',
    leadsWords,
    task: findTask(sessionId, taskId),
    surroundings: await describeSurroundings(toolContext),
    language: useSettingsStore.getState().language,
  })
  return withoutOwnTags(briefing)
}

/**
 * Never more tools than the lead had when it called for help, and none that waits for the user in the lead's conversation.
 */
function selectTools({ caller }: ToolContext): ToolDefinition[] {
  const handlers = toolRegistry.getNames().flatMap((name) => toolRegistry.get(name) ?? [])
  const own = handlers.filter(({ forTeammates }) => forTeammates === 'always')
  const isOfLead = ({ name }: ToolDefinition) => {
    const { forTeammates, needsUser } = toolRegistry.get(name) ?? {}
    return forTeammates === undefined && needsUser !== 'to answer'
  }
  const shared = (caller?.tools ?? toolRegistry.getDefinitions()).filter(isOfLead)
  return [...shared, ...own.map(({ definition }) => definition)]
}
