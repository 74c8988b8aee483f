/** Runs the tool calls of one answer, one after another; only sub-agents that are called in a row begin together. */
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

const toCall = ({ isCutOff: _isCutOff, ...call }: GeneratedCall) => call

interface BegunCall {
  running: ToolCallState
  output: Promise<ToolResultContent | undefined>
  more?: { replaced: ReplacedText }
}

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
  // What is not run anyway needs nobody's approval.
  const needsApproval = (call: GeneratedCall) =>
    !refuse(call) && (handlers.checkRequiresApproval(call.name, call.input, context) || forceApproval)
  const beginsTogether = ({ name, input }: GeneratedCall) =>
    handlers.get(name)?.beginsTogether?.(input) === true
  const begin = (given: GeneratedCall, running: ToolCallState): BegunCall => {
    const caller = {
      tools: tools.filter((tool) => !refuseCall?.(tool.name)),
      registry,
      forceApproval,
      approve,
    }
    const begun: BegunCall = { running, output: Promise.resolve(refuse(given)) }
    const keepReplaced = (replaced: ReplacedText) => {
      begun.more = { replaced }
    }
    const { id, name, input } = given
    const own = { ...context, caller, isOvertaken, currentToolUseId: id, keepReplaced }
    if (!refuse(given)) begun.output = handlers.execute(name, input, own)
    return begun
  }
  const begun = new Map<string, BegunCall>()

  for (const [index, given] of calls.entries()) {
    const call = toCall(given)
    const { id, name, input } = call
    if (!begun.has(id)) {
      const requiresApproval = needsApproval(given)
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
      const others = beginsTogether(given) ? calls.slice(index + 1) : []
      const end = others.findIndex((other) => !beginsTogether(other) || needsApproval(other))
      for (const next of [given, ...others.slice(0, end < 0 ? undefined : end)]) {
        const running: ToolCallState = {
          ...toCall(next),
          status: 'running',
          requiresApproval: next === given && requiresApproval,
          startedAt: Date.now(),
        }
        yield { type: 'tool_call_start', toolCall: running }
        begun.set(next.id, begin(next, running))
      }
    }

    const work = begun.get(id) as BegunCall
    // Stop must not wait for a tool that does not listen.
    const output = await unlessAborted(work.output, signal)
    if (signal.aborted || output === undefined) return undefined
    const completedAt = Date.now()
    const isError = hasFailed(name, output)
    const { running, more } = work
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
  if (typeof output !== 'string' || !/^\{.+\}$/s.test(output) || subAgent || teammate) return output
  const news = takeEndedCommands(sessionId, bot !== undefined)
  return news.length ? `${output.slice(0, -1)},"meanwhile":${JSON.stringify(news.join(' '))}}` : output
}

function placeOf({ workingFolder, sshConnectionId }: ToolContext): ToolCallState['workingFolder'] {
  // Without a name, a server gives the folder that one gets into there.
  const path = workingFolder || (sshConnectionId && '~')
  return path ? { path, sshConnectionId } : undefined
}

const tellCutOff = (advice = 'Send it again, and a long input in several smaller calls.') =>
  JSON.stringify({ error: `${CUT_OFF} ${advice}` })
