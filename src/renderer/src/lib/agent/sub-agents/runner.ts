/**
 * Lets a specialised agent do one piece of work within a tool call. It sees nothing of the conversation: its own
 * instructions and the input of that call are all it knows, and its text is all that comes back.
 */
import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import type { SubAgentEvent, SubAgentResult, SubAgentStep } from '../../../stores/agent/sub-agent-events.ts'
import { withoutOwnTags } from '../../bots/outside-text.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { askForHelper } from '../delegated-calls.ts'
import { describeSurroundings } from '../prompt/helper-surroundings.ts'
import { toolRegistry } from '../tool-registry.ts'
import { type WorkResult, workUnseen } from '../work-unseen.ts'
import { tellFindings } from './findings.ts'
import type { SubAgentDefinition } from './registry.ts'

export interface SubAgentRunConfig {
  definition: SubAgentDefinition
  parentProvider: ProviderConfig
  /** The context of the calling tool. Its signal also ends this run. */
  toolContext: ToolContext
  /** The input of the calling tool, as the model gave it. */
  input: Record<string, unknown>
  /** Identifies the run in every event. */
  toolUseId: string
  onEvent?(event: SubAgentEvent): void
}

/** Never fails. A run that was stopped ends with the text that it had written. */
export async function runSubAgent(config: SubAgentRunConfig): Promise<SubAgentResult> {
  const { definition, toolContext, input, toolUseId, onEvent } = config
  const { name } = definition
  const { sessionId, signal, caller, teammate } = toolContext
  const emit = (step: SubAgentStep) =>
    onEvent?.({ ...step, subAgentName: name, toolUseId, sessionId, memberId: teammate?.id })

  emit({ type: 'sub_agent_start', input })
  const work = await workUnseen({
    messages: [formatInputAsMessage(input)],
    config: {
      maxIterations: definition.maxIterations,
      provider: await configure(config),
      tools: selectTools(config),
      signal,
    },
    context: { ...toolContext, subAgent: toolUseId },
    approve: askForHelper(name, caller?.approve),
    hear(event) {
      if (event.type === 'tool_call_start' || event.type === 'tool_call_result')
        emit({ type: 'sub_agent_tool_call', toolCall: event.toolCall })
      else if (event.type === 'text_delta') emit({ type: 'sub_agent_text_delta', text: event.text })
      else if (event.type === 'iteration_start')
        emit({ type: 'sub_agent_iteration', iteration: event.iteration })
      else if (event.type === 'attempt_failed' && event.retryAt) emit({ type: 'sub_agent_attempt_failed' })
    },
  })
  const { output, iterations, usage, toolCalls, error } = work
  const counts = { toolCallCount: toolCalls.length, iterations, usage }
  const result: SubAgentResult =
    error === undefined
      ? { success: true, output: tellResult(work), ...counts }
      : { success: false, output: tellFindings(output, toolCalls), ...counts, error }
  emit({ type: 'sub_agent_end', result })
  return result
}

/** The text is all that comes back to the caller, so it says when the work is not complete. */
function tellResult({ reason, output, toolCalls }: WorkResult): string {
  const isCutOff = reason === 'max_iterations'
  if (reason === 'aborted' || (output.trim() && !isCutOff)) return output
  const remark = isCutOff
    ? '[It was stopped here after as many rounds as it may take, perhaps unfinished.]'
    : '[It has ended without a conclusion.]'
  return `${tellFindings(output, toolCalls)}\n\n${remark}`.trim()
}

async function configure(config: SubAgentRunConfig): Promise<ProviderConfig> {
  const { definition, parentProvider, toolContext } = config
  const { systemPrompt, model, temperature } = definition
  return {
    ...parentProvider,
    systemPrompt: `${systemPrompt.trimEnd()}\n\n${await describeSurroundings(toolContext)}`,
    ...(model && { model }),
    ...(temperature !== undefined && { temperature }),
  }
}

/** Never more tools than the caller has: a run that only plans must not have a sub-agent write for it. */
function selectTools({ definition, toolContext }: SubAgentRunConfig) {
  const { caller, subAgent } = toolContext
  const names = new Set([...definition.allowedTools, 'Skill'])
  // A sub-agent that was called by another one calls no more, or nothing would limit their number.
  if (subAgent !== undefined) names.delete('Task')
  return (caller?.tools ?? toolRegistry.getDefinitions()).filter((tool) => names.has(tool.name))
}

function formatInputAsMessage(input: Record<string, unknown>): UnifiedMessage {
  const { prompt, query, task, target, focus, scope, constraints } = input
  const lines = [prompt || query || task]
  if (!lines[0]) {
    lines[0] = target ? `Analyze: ${target}` : JSON.stringify(input, null, 2)
    if (target && focus) lines.push(`Focus: ${focus}`)
  }
  if (scope) lines.push(`\nScope: ${scope}`)
  if (constraints) lines.push(`\nConstraints: ${constraints}`)
  // The caller may have copied the input from a file or a chat.
  const content = withoutOwnTags(lines.join('\n'))
  return { id: nanoid(), role: 'user', content, createdAt: Date.now() }
}
