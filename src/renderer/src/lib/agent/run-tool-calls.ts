/** Runs the tool calls of one answer, strictly one after another. */
import { unlessAborted } from '#shared/unless-aborted.ts'
import type { ReplacedText, ToolResultContent } from '../../base/api/messages.ts'
import { DENIED } from '../../stores/agent/tool-call-lists.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { CUT_OFF, callEndings, refusalOf } from '../../stores/chat/call-endings.ts'
import { takeEndedCommands } from '../tools/ended-commands.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { hasFailed } from './call-failure.ts'
import type { GeneratedCall } from './model-answer.ts'
import { toolRegistry, unknownTool } from './tool-registry.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall, ToolCallResult } from './types.ts'

/** Answers nothing when the run was stopped. */
export async function* runToolCalls(
  calls: GeneratedCall[],
  { tools, registry, refuseCall, isOvertaken, signal, forceApproval }: AgentLoopConfig,
  context: ToolContext,
  approve: ApproveToolCall | undefined,
): AsyncGenerator<AgentEvent, ToolCallResult[] | undefined> {
  const results: ToolCallResult[] = []
  const handlers = registry ?? toolRegistry
  const refuse = ({ name, isCutOff }: GeneratedCall): string | undefined => {
    if (isCutOff) return tellCutOff(handlers.get(name)?.whenCutOff)
    const error = refuseCall?.(name)
    if (error) return JSON.stringify({ error })
    return tools.some((tool) => tool.name === name) ? undefined : unknownTool(name, tools)
  }
  for (const { isCutOff, ...call } of calls) {
    const { id, name, input } = call
    const refusal = refuse({ ...call, isCutOff })
    const caller = {
      tools: tools.filter((tool) => !refuseCall?.(tool.name)),
      registry,
      forceApproval,
      approve,
    }
    // What is not run anyway needs nobody's approval.
    const requiresApproval =
      !refusal && (handlers.checkRequiresApproval(name, input, context) || forceApproval)
    // The first call may have been on its way already, but not one that could do harm.
    if ((requiresApproval || results.length) && isOvertaken?.()) {
      const error = callEndings.overtaken
      const result = { toolUseId: id, content: error, isError: true }
      results.push(result)
      yield { type: 'tool_call_result', toolCall: { ...call, status: 'error', error }, result }
      continue
    }
    if (requiresApproval && approve) {
      const folder = handlers.get(name)?.folderOf?.(input, context) ?? context.workingFolder
      const workingFolder = placeOf({ ...context, workingFolder: folder })
      const toolCall: ToolCallState = {
        ...call,
        status: 'pending_approval',
        requiresApproval,
        workingFolder,
      }
      yield { type: 'tool_call_approval_needed', toolCall }
      const answer = await unlessAborted(approve(toolCall, signal), signal)
      if (signal.aborted) return undefined
      if (answer !== true) {
        const reason = answer || undefined
        const error = reason ?? DENIED
        const result = refusalOf(id, reason)
        results.push(result)
        yield { type: 'tool_call_result', toolCall: { ...toolCall, status: 'error', error }, result }
        continue
      }
    }

    const running: ToolCallState = { ...call, status: 'running', requiresApproval, startedAt: Date.now() }
    yield { type: 'tool_call_start', toolCall: running }
    let replaced: ReplacedText | undefined
    const keepReplaced = (text: ReplacedText) => {
      replaced = text
    }
    // Stop must not wait for a tool that does not listen.
    const output: ToolResultContent | undefined =
      refusal ??
      (await unlessAborted(
        handlers.execute(name, input, { ...context, caller, currentToolUseId: id, keepReplaced }),
        signal,
      ))
    if (signal.aborted || output === undefined) return undefined
    const completedAt = Date.now()
    const isError = hasFailed(name, output)
    const more = replaced && { replaced }
    const result = { toolUseId: id, content: withNews(output, context), ...(isError && { isError }), ...more }
    results.push(result)
    const status = isError ? 'error' : 'completed'
    const toolCall: ToolCallState = { ...running, status, output, completedAt, ...more }
    yield { type: 'tool_call_result', toolCall, result }
  }
  return results
}

/** Behind an object, where no view looks for it. Plain texts and lists are what they are. */
function withNews(output: ToolResultContent, { sessionId, subAgent, teammate, bot }: ToolContext) {
  if (typeof output !== 'string' || !/^\{.+\}$/s.test(output) || subAgent || teammate || bot) return output
  const news = takeEndedCommands(sessionId)
  return news.length ? `${output.slice(0, -1)},"meanwhile":${JSON.stringify(news.join(' '))}}` : output
}

function placeOf({ workingFolder, sshConnectionId }: ToolContext): ToolCallState['workingFolder'] {
  // Without a name, a server gives the folder that one gets into there.
  const path = workingFolder || (sshConnectionId && '~')
  return path ? { path, sshConnectionId } : undefined
}

const tellCutOff = (advice = 'Send it again, and a long input in several smaller calls.') =>
  JSON.stringify({ error: `${CUT_OFF} ${advice}` })
