/**
 * Lets a specialised agent do one piece of work within a tool call. It sees nothing of the conversation: its own
 * instructions and the input of that call are all it knows, and its text is all that comes back.
 */
import { nanoid } from 'nanoid'
import { errorMessage } from '#shared/error-message.ts'
import type { TokenUsage, UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import type { SubAgentEvent, SubAgentResult, SubAgentStep } from '../../../stores/agent/sub-agent-events.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { runAgentLoop } from '../agent-loop.ts'
import { askForHelper, createCallLog } from '../delegated-calls.ts'
import { toolRegistry } from '../tool-registry.ts'
import type { ApproveToolCall } from '../types.ts'
import { mergeUsage } from '../usage.ts'
import type { SubAgentDefinition } from './registry.ts'

export interface SubAgentRunConfig {
  definition: SubAgentDefinition
  parentProvider: ProviderConfig
  /** That of the calling tool; its signal also ends this run. */
  toolContext: ToolContext
  /** Of the calling tool, as the model gave it. */
  input: Record<string, unknown>
  /** Identifies the run in every event. */
  toolUseId: string
  onEvent?(event: SubAgentEvent): void
  /** Without it nothing is allowed that needs approval. */
  onApprovalNeeded?: ApproveToolCall | undefined
}

const READ_ONLY_SET: ReadonlySet<string> = new Set([
  'Read',
  'LS',
  'Glob',
  'Grep',
  'TaskList',
  'TaskGet',
  'Skill',
])

/** Never fails. A run that was stopped ends with the text that it had written. */
export async function runSubAgent(config: SubAgentRunConfig): Promise<SubAgentResult> {
  const { definition, toolContext, input, toolUseId, onEvent } = config
  const { name } = definition
  const { sessionId, signal, caller, teammate } = toolContext
  const emit = (step: SubAgentStep) =>
    onEvent?.({ ...step, subAgentName: name, toolUseId, sessionId, memberId: teammate?.id })
  const calls = createCallLog(sessionId)
  let output = ''
  let isNewRound = false
  let iterations = 0
  let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
  let failure: unknown

  emit({ type: 'sub_agent_start', input })
  try {
    const loop = runAgentLoop(
      [formatInputAsMessage(input)],
      {
        maxIterations: definition.maxIterations,
        provider: configure(config),
        tools: selectTools(definition, caller?.tools),
        signal,
        ...(caller?.forceApproval && { forceApproval: true }),
      },
      { ...toolContext, subAgent: toolUseId },
      askForHelper(name, READ_ONLY_SET, toolContext, config.onApprovalNeeded),
    )
    for await (const event of loop) {
      if (signal.aborted) break
      const toolCall = calls.note(event)
      if (toolCall) emit({ type: 'sub_agent_tool_call', toolCall })
      if (event.type === 'text_delta') {
        // Between the two stood calls, which the text leaves out: what follows must not run into what came before.
        const text = isNewRound && output ? `\n\n${event.text}` : event.text
        isNewRound = false
        output += text
        emit({ type: 'sub_agent_text_delta', text })
      } else if (event.type === 'iteration_start') {
        iterations = event.iteration
        isNewRound = true
        emit({ type: 'sub_agent_iteration', iteration: iterations })
      } else if (event.type === 'message_end' && event.usage) {
        usage = mergeUsage(usage, event.usage)
      } else if (event.type === 'error') {
        failure = event.error
      }
    }
  } catch (error) {
    failure = error
  }
  for (const toolCall of calls.close()) emit({ type: 'sub_agent_tool_call', toolCall })

  const counts = { toolCallCount: calls.list().length, iterations, usage }
  const result: SubAgentResult =
    failure === undefined
      ? { success: true, output, ...counts }
      : {
          success: false,
          output: '',
          ...counts,
          error: errorMessage(failure),
        }
  emit({ type: 'sub_agent_end', result })
  return result
}

function configure({ definition, parentProvider }: SubAgentRunConfig): ProviderConfig {
  const { systemPrompt, model, temperature } = definition
  return {
    ...parentProvider,
    systemPrompt,
    ...(model && { model }),
    ...(temperature !== undefined && { temperature }),
  }
}

/** Never more than the caller has: who only plans has nobody write for it either. */
function selectTools({ allowedTools }: SubAgentDefinition, callersTools = toolRegistry.getDefinitions()) {
  const names = new Set([...allowedTools, 'Skill'])
  return callersTools.filter((tool) => names.has(tool.name))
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
  return { id: nanoid(), role: 'user', content: lines.join('\n'), createdAt: Date.now() }
}
