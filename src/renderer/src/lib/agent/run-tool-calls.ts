/** Runs the tool calls of one answer, one after another; only sub-agents that are called in a row begin together. */
import { unlessAborted } from '#shared/unless-aborted.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { ending } from '../../stores/chat/call-endings.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { type BegunCall, prepareCalls } from './begin-calls.ts'
import type { GeneratedCall } from './model-answer.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall, ToolCallResult } from './types.ts'

/** Answers nothing when the run was stopped. */
export async function* runToolCalls(
  calls: GeneratedCall[],
  config: AgentLoopConfig,
  context: ToolContext,
  approve: ApproveToolCall,
): AsyncGenerator<AgentEvent, ToolCallResult[] | undefined> {
  const { signal, isUnwatched } = config
  const { needsApproval, findPlace, takeTogether, begin } = prepareCalls(config, context, approve)
  const results: ToolCallResult[] = []
  // Keyed by call id, because a call can begin during the turn of an earlier one and is then only
  // awaited in its own.
  const begun = new Map<string, BegunCall>()

  for (const [index, given] of calls.entries()) {
    // If A and B of the calls A, B, C are taken together, both begin at A. At B this check skips
    // approval and start, and only B's answer is awaited, so results keep the order of the calls.
    if (!begun.has(given.id)) {
      const requiresApproval = needsApproval(given)
      const call = { ...toCall(given), requiresApproval }
      if (requiresApproval) {
        const workingFolder = await unlessAborted(findPlace(given), signal)
        if (signal.aborted) return undefined
        const toolCall = { ...call, status: 'pending_approval', workingFolder } as const
        yield { type: 'tool_call_approval_needed', toolCall }
        const isAllowed = await unlessAborted(approve(toolCall, signal), signal)
        // Checked before the decision is read, so that a stop during the question is not recorded
        // as a denial.
        if (signal.aborted) return undefined
        if (!isAllowed) {
          yield deny(toolCall)
          continue
        }
      }
      for (const next of takeTogether(calls.slice(index))) {
        // Only the call that was checked above carries the flag; those taken along with it have
        // not been through that check.
        const approval = next === given && { requiresApproval }
        const running = { ...toCall(next), ...approval, status: 'running', startedAt: Date.now() } as const
        // Yielded before the work begins: the generator goes on only when its consumer asks for
        // the next event, so the start is known before the tool acts.
        yield { type: 'tool_call_start', toolCall: running }
        begun.set(next.id, begin(next, running))
      }
    }

    const work = begun.get(given.id) as BegunCall
    // Stop must not wait for a tool that does not listen.
    const answer = await unlessAborted(work.answer, signal)
    if (signal.aborted || answer === undefined) return undefined
    const { content, failure } = answer
    // Keys without a value are left out entirely, and the result and the call's state get the same
    // ones.
    const more = { ...(failure && { failure }), ...(work.replaced && { replaced: work.replaced }) }
    const result = { toolUseId: given.id, content, isError: failure !== undefined, ...more }
    results.push(result)
    const status = failure ? 'error' : 'completed'
    const ended = { status, output: content, completedAt: Date.now() } as const
    yield { type: 'tool_call_result', toolCall: { ...work.running, ...ended, ...more }, result }
  }
  return results

  // A refusal counts as a result too, so the call does not stay unanswered and the loop goes on
  // with the next one.
  function deny(call: ToolCallState): AgentEvent {
    const failure = ending(isUnwatched ? 'unattended' : 'denied')
    const result = { toolUseId: call.id, content: failure.error, isError: true, failure }
    results.push(result)
    return { type: 'tool_call_result', toolCall: { ...call, status: 'error', failure }, result }
  }
}

const toCall = ({ isCutOff: _isCutOff, fault: _fault, ...call }: GeneratedCall) => call
