/** Hands on work: to a sub-agent, whose text is the result of the call, or to a teammate, who reports when it is done. */

import type { ToolResultContent } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import type { Team } from '../../stores/team/teams.ts'
import { ConcurrencyLimiter } from '../agent/concurrency-limiter.ts'
import { subAgentEvents } from '../agent/sub-agents/events.ts'
import { writeSubAgentHeader } from '../agent/sub-agents/meta.ts'
import { getProviderConfig } from '../agent/sub-agents/provider.ts'
import { type SubAgentDefinition, subAgentRegistry } from '../agent/sub-agents/registry.ts'
import { runSubAgent } from '../agent/sub-agents/runner.ts'
import { findTask, getTeam } from '../agent/teams/tasks.ts'
import { getTeamContext } from '../agent/teams/team-context.ts'
import { callTeammate } from '../agent/teams/teammates.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { buildTaskDescription, buildTaskSchema } from './delegation-description.ts'
import type { CallAnswer, ToolContext, ToolHandler } from './tool-types.ts'

/** Limits how many sub-agents work at once in the whole application, since model servers limit the requests at a time. */
const subAgentLimiter = new ConcurrencyLimiter(2)
/**
 * Sub-agents of sub-agents have places of their own: if they shared those of the agents that wait for them, all could wait
 * for ever.
 */
const innerLimiter = new ConcurrencyLimiter(2)

export async function registerDelegationTool(registry: ToolRegistry): Promise<void> {
  try {
    for (const agent of await ipcClient.invoke('AgentCatalog.listAgents'))
      if (agent.name !== JOB_AGENT) subAgentRegistry.register(agent)
  } catch (error) {
    console.error('[SubAgents] Failed to load agents from IPC:', error)
  }
  registry.register(createDelegationTool())
}

/** The agent for scheduled jobs. It is no sub-agent to choose from, since it expects nobody who can be asked. */
const JOB_AGENT = 'CronAgent'

type Input = Record<string, unknown>

function createDelegationTool(): ToolHandler {
  const names = subAgentRegistry.getNames()
  const [alone, withTeams] = [false, true].map((hasTeams) => ({
    name: 'Task',
    description: buildTaskDescription(subAgentRegistry.getAll(), hasTeams),
    inputSchema: buildTaskSchema(names, hasTeams),
  })) as [ToolDefinition, ToolDefinition]
  return {
    // A sub-agent has at most the tools of the agent that calls it.
    isReadOnly: true,
    group: 'taskManagement',
    forStrangers: (_input, { bot }) => bot.permissions.allowSubAgents,
    get definition() {
      return useSettingsStore.getState().teamToolsEnabled ? withTeams : alone
    },
    beginsTogether: ({ run_in_background }) => !run_in_background,
    async execute(input, context) {
      if (input.run_in_background) return JSON.stringify(spawnTeammate(input, context))
      const { subagent_type: type } = input
      const available = `Available: ${names.join(', ')}`
      if (!type) throw new Error(`"subagent_type" is required for synchronous Task. ${available}`)
      const definition = subAgentRegistry.get(String(type))
      if (!definition) throw new Error(`Unknown subagent_type "${type}". ${available}`)
      const work = () => runAndSummarize(definition, input, context)
      const limiter = context.subAgent === undefined ? subAgentLimiter : innerLimiter
      return limiter.run(work, context.signal)
    },
    // Approval is needed only for a teammate. Without a team the call fails anyway.
    requiresApproval: ({ run_in_background }, { sessionId }) =>
      Boolean(run_in_background) && getTeam(sessionId) !== null,
  }
}

async function runAndSummarize(
  definition: SubAgentDefinition,
  input: Input,
  toolContext: ToolContext,
): Promise<ToolResultContent | CallAnswer> {
  const parentProvider = await getProviderConfig(toolContext.sessionId)
  const toolCalls = new Map<string, ToolCallState>()
  const startedAt = Date.now()
  const { success, output, error, toolCallCount, iterations, usage } = await runSubAgent({
    definition,
    parentProvider,
    toolContext,
    input,
    toolUseId: toolContext.currentToolUseId ?? '',
    onEvent(event) {
      if (event.type === 'sub_agent_tool_call') toolCalls.set(event.toolCall.id, event.toolCall)
      subAgentEvents.emit(event)
    },
  })
  const elapsed = Date.now() - startedAt
  const header = writeSubAgentHeader({ iterations, elapsed, usage }, [...toolCalls.values()])
  if (success) return header + output
  const reason = error || 'SubAgent failed'
  const told = { error: reason, toolCalls: toolCallCount, iterations, ...(output && { found: output }) }
  return { content: header + JSON.stringify(told), failure: { reason: 'subAgent', error: reason } }
}

/** Tells the model how to call the tool without a team. Agents have no TeamCreate while teams are switched off. */
const tellHowElse = ({ caller }: ToolContext) =>
  caller?.tools.some(({ name }) => name === 'TeamCreate') === false
    ? 'Leave out run_in_background and name a subagent_type.'
    : 'Call TeamCreate first.'

/**
 * Reads the name of a new teammate. Messages find it by this name, whatever its capital letters, so it must be unique, and
 * never that of the user or the lead.
 */
function readName(given: unknown, { members }: Team): string {
  const name = String(given ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  if (!name) throw new Error('"name" is required when run_in_background=true')
  const isSame = (other: string) => other.toLowerCase() === name.toLowerCase()
  if (NOT_TEAMMATES.some(isSame))
    throw new Error(`"${name}" cannot be the name of a teammate: messages go by it. Choose another one.`)
  const namesake = members.findLast((member) => isSame(member.name))
  if (namesake && namesake.status !== 'stopped')
    throw new Error(`Teammate "${name}" already exists in the team.`)
  // A name that is used again keeps its first spelling: a message to "ann" must not miss "Ann".
  return namesake?.name ?? name
}

const NOT_TEAMMATES = ['lead', 'user', 'all']

function spawnTeammate(input: Input, context: ToolContext): object {
  const { sessionId } = context
  const team = getTeam(sessionId)
  if (!team) throw failure('noTeam', `No active team. ${tellHowElse(context)}`)
  const name = readName(input.name, team)
  const taskId = input.task_id ? String(input.task_id) : undefined
  if (taskId && findTask(sessionId, taskId)?.status === 'completed')
    throw new Error(`Task "${taskId}" is already completed and cannot be re-assigned.`)

  const member = callTeammate(getTeamContext(context), {
    name,
    prompt: String(input.prompt ?? ''),
    taskId,
    // In a chat, people may choose no model, since the bot's owner pays for it.
    model: input.model && !context.bot ? String(input.model) : undefined,
  })
  return {
    success: true,
    member_id: member.id,
    name,
    team_name: team.name,
    message: `Teammate "${name}" spawned and running in background.`,
    instruction:
      'IMPORTANT: End your turn NOW. Do not call any more tools. Output a brief status summary and stop. You will be notified automatically when this teammate finishes.',
    // Many model servers merge the two ways to call this tool, so a model may give a `subagent_type` for a teammate.
    ...(input.subagent_type !== undefined && {
      note: 'A subagent_type does not hold for teammates: this one has your tools, those that change files included.',
    }),
  }
}
