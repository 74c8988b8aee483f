/** The work of one teammate: its agent loop, which shows its progress in the team and ends with its one task. */
import { nanoid } from 'nanoid'
import type { TokenUsage } from '../../../base/api/messages.ts'
import type { ToolDefinition } from '../../../base/api/provider.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import type { TeamMember } from '../../../stores/team/teams.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { runAgentLoop } from '../agent-loop.ts'
import { askForHelper, createCallLog } from '../delegated-calls.ts'
import { subAgentEvents } from '../sub-agents/events.ts'
import { toolRegistry } from '../tool-registry.ts'
import { prepareTurnModel } from '../turn-model.ts'
import type { LoopEndReason } from '../types.ts'
import { mergeUsage } from '../usage.ts'
import { teamEvents } from './events.ts'
import type { Inbox } from './inbox.ts'
import { createStreamedText } from './progress.ts'
import { findTask, getTeam } from './tasks.ts'
import { buildTeammateSystemPrompt } from './teammate-prompt.ts'

export interface Assignment {
  member: Pick<TeamMember, 'id' | 'name' | 'model'>
  prompt: string
  taskId: string | null
  inbox: Inbox
  signal: AbortSignal
}

export interface WorkDone {
  reason: Exclude<LoopEndReason, 'max_iterations'> | 'shutdown'
  iterations: number
  toolCalls: number
  hasCompletedTask: boolean
  /** All that it said. */
  output: string
}

/** The lead's own: leading the team, and what asks the user in the lead's conversation and waits there for an answer. */
const LEAD_ONLY_TOOLS = new Set([
  'TeamCreate',
  'TeamDelete',
  'TaskCreate',
  'AskUserQuestion',
  'EnterPlanMode',
  'SavePlan',
  'ExitPlanMode',
])

/** Every member has these, also where the lead is not offered them any more. */
const MEMBER_TOOLS = new Set(['SendMessage', 'TeamStatus'])

const READ_ONLY_TOOLS = new Set(['Read', 'LS', 'Glob', 'Grep', 'TaskList', 'TaskGet', 'TeamStatus'])

/** Works where the run does that has called for help. Fails when no model can be reached. */
export async function workOnAssignment(toolContext: ToolContext, assignment: Assignment): Promise<WorkDone> {
  const { sessionId } = toolContext
  const { member, prompt, taskId, inbox, signal } = assignment
  const session = findSession(useChatStore.getState(), sessionId ?? null)
  const model = await prepareTurnModel(session, member.model === 'default' ? undefined : member.model)
  if (!model) throw new Error('Provider authentication required. Please sign in.')

  const update = (patch: Partial<TeamMember>) =>
    teamEvents.emit({ type: 'team_member_update', sessionId, memberId: member.id, patch })
  const text = createStreamedText((streamingText) => update({ streamingText }))
  const calls = createCallLog(sessionId)
  const done: WorkDone = { reason: 'error', iterations: 0, toolCalls: 0, hasCompletedTask: false, output: '' }
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  const addUsage = (added: TokenUsage) => {
    usage = mergeUsage(usage, added)
    update({ usage })
  }
  const forgetSubAgents = subAgentEvents.on((event) => {
    if (event.type === 'sub_agent_end' && event.memberId === member.id) addUsage(event.result.usage)
  })

  update({ status: 'working', iteration: 0 })
  const context: ToolContext = {
    ...toolContext,
    teammate: { id: member.id, name: member.name },
    subAgent: undefined,
    signal,
  }
  const loop = runAgentLoop(
    [{ id: nanoid(), role: 'user', content: prompt, createdAt: Date.now() }],
    {
      provider: { ...model.config, systemPrompt: brief(toolContext, assignment) },
      tools: selectTools(toolContext),
      signal,
      messageQueue: inbox,
      ...(toolContext.caller?.forceApproval && { forceApproval: true }),
    },
    context,
    askForHelper(member.name, READ_ONLY_TOOLS, context, toolContext.caller?.approve),
  )
  try {
    for await (const event of loop) {
      if (signal.aborted) break
      if (calls.note(event)) {
        text.flush()
        update({ toolCalls: calls.list() })
      }
      if (event.type === 'iteration_start') {
        done.hasCompletedTask = findTask(sessionId, taskId)?.status === 'completed'
        if (inbox.isAskedToStop() || done.hasCompletedTask) {
          done.reason = inbox.isAskedToStop() ? 'shutdown' : 'completed'
          break
        }
        done.iterations = event.iteration
        text.clear()
        // As between the rounds of a sub-agent: a heading that follows must not run into what came before.
        if (done.output) done.output = `${done.output.trimEnd()}\n\n`
        update({ iteration: event.iteration, status: 'working', streamingText: '' })
      } else if (event.type === 'text_delta') {
        done.output += event.text
        text.say(event.text)
      } else if (event.type === 'message_end' && event.usage) {
        addUsage(event.usage)
      } else if (event.type === 'loop_end') {
        done.reason = event.reason === 'max_iterations' ? 'completed' : event.reason
        if (done.reason === 'completed' && taskId && findTask(sessionId, taskId)) {
          teamEvents.emit({ type: 'team_task_update', sessionId, taskId, patch: { status: 'completed' } })
          done.hasCompletedTask = true
        }
      }
    }
  } finally {
    forgetSubAgents()
    text.flush()
    if (calls.close().length) update({ toolCalls: calls.list() })
  }
  if (signal.aborted) done.reason = 'aborted'
  return { ...done, toolCalls: calls.list().length }
}

function brief({ sessionId, workingFolder }: ToolContext, { member, prompt, taskId }: Assignment): string {
  return buildTeammateSystemPrompt({
    name: member.name,
    teamName: getTeam(sessionId)?.name ?? 'team',
    prompt,
    task: findTask(sessionId, taskId),
    workingFolder,
    language: useSettingsStore.getState().language,
  })
}

/** Never more than the lead had when it called for help. */
function selectTools({ caller }: ToolContext): ToolDefinition[] {
  const isOffered = (name: string) => !caller || caller.tools.some((tool) => tool.name === name)
  return toolRegistry
    .getDefinitions()
    .filter(({ name }) => MEMBER_TOOLS.has(name) || (isOffered(name) && !LEAD_ONLY_TOOLS.has(name)))
}
